#pragma once

namespace Brantex::DotNet {

// Gives actions the objects of classes that do their work.
void RegisterClasses();

// As long as a run lasts its classes stay what they are. One that was built anew counts from the next run on.
class TRunOfClasses {
 public:
  TRunOfClasses();
  ~TRunOfClasses();
  TRunOfClasses(const TRunOfClasses&) = delete;
};

}  // namespace Brantex::DotNet
