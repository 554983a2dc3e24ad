#pragma once
#include <functional>

#include "Platform/Variant.h"

namespace Brantex::DotNet {

// What goes to and from the program in which classes work: its size, a letter that says what it is, then values. Each value begins with a letter for its
// type. `Host/Message.cs` is the other side.
class TMessage {
 public:
  TMessage() = default;
  explicit TMessage(char kind) : FBytes(4, '\0') { FBytes += kind; }
  explicit TMessage(std::string bytes) : FBytes(std::move(bytes)) {}  // as received, without the size

  char Kind() const { return FBytes.at(0); }
  const std::string& Finish();  // with its size; ready to be sent

  // Objects become numbers, which `keep` gives.
  using TKeep = std::function<int(const std::shared_ptr<TObject>& object)>;
  void Write(int value);
  void Write(std::string_view text);
  void Write(const TVariant& value, const TKeep& keep);
  void Write(const std::vector<TVariant>& values, const TKeep& keep);
  void WriteLetter(char letter) { FBytes += letter; }

  using TFind = std::function<std::shared_ptr<TObject>(int number)>;
  char ReadLetter() { return Take(1)[0]; }
  int ReadInt() { return ReadPlain<int>(); }
  std::string ReadText();
  TVariant ReadValue(const TFind& find);
  std::vector<TVariant> ReadValues(const TFind& find);

 private:
  template <class T>
  void WritePlain(char letter, T value) {
    FBytes += letter;
    FBytes.append(reinterpret_cast<const char*>(&value), sizeof value);
  }
  template <class T>
  T ReadPlain() {
    T value;
    std::copy_n(Take(sizeof value).data(), sizeof value, reinterpret_cast<char*>(&value));
    return value;
  }
  std::string_view Take(size_t size);

  std::string FBytes;
  size_t FAt = 1;
};

}  // namespace Brantex::DotNet
