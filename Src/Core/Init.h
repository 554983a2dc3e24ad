#pragma once

namespace Brantex {

// Brings the core's registries to life; later calls do nothing. A host calls it on its main thread before it loads packages or opens a project.
void InitCore();
void ShutDownCore();

// What every host does at its start: InitCore, the core's own options, the metrics, and the action packages beside the program.
enum class TStartFor {
  All,     // somebody may ask what types there are
  Run,     // packages wait until a project needs them
  Editor,  // as All, with the pages that the actions have
};
void StartCore(TStartFor use = TStartFor::All);

}  // namespace Brantex
