#pragma once

namespace Brantex {

// Brings the core's registries to life; later calls do nothing. A host calls it on its main thread before it loads packages or opens a project.
void InitCore();
void ShutDownCore();

// What every host does at its start: InitCore, the core's own options, the metrics, and the action packages beside the program. An editor also
// gets to know which pages the actions have.
void StartCore(bool isEditor = false);

}  // namespace Brantex
