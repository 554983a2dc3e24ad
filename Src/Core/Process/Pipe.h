#pragma once
#include <atomic>
#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "Platform/Encoding.h"
#include "Platform/FileHandle.h"
#include "Platform/Threads.h"

namespace Brantex {

// The two ends of a pipe to or from a program; no other program inherits them.
struct TMwPipe {
  TMwPipe();  // raises EOSError
  TFileHandle Read;
  TFileHandle Write;
};

// Cuts a program's output into lines. One that only CR ends and another one follows is progress, which a terminal would overwrite. NUL becomes a blank;
// colours and other control characters but TAB are left out.
class TProgramLines {
 public:
  using THandler = std::function<void(std::string line)>;
  TProgramLines(THandler onLine, THandler onProgress, TEncoding encoding)
      : FOnLine(std::move(onLine)), FOnProgress(std::move(onProgress)), FEncoding(encoding) {}
  void Add(std::string_view bytes);
  void Finish();  // a line without its end

 private:
  void Split(std::string_view text);
  void EndLine();
  void Overwrite();
  THandler FOnLine, FOnProgress;
  TEncoding FEncoding;
  std::string FBytes;  // of the line that is not whole yet
  std::string FCurrentLine;
  bool FAfterCR = false;
};

// Reads a program's output on a thread of its own and hands it on line by line.
// Lines of several pipes come in the order in which they were written, as far as the system tells it.
class TMwPipeReader {
 public:
  using TReadProc = TProgramLines::THandler;  // must not raise
  struct TOutput {
    TFileHandle Pipe;
    TReadProc Handler;
    TReadProc OnProgress = {};
  };
  // The encoding must be one that the machine knows. `onQuiet` is called when nothing follows the last line for a moment.
  TMwPipeReader(std::vector<TOutput> outputs, TEncoding encoding, std::function<void()> onQuiet = {});
  ~TMwPipeReader();  // waits until all is handed on

  // To be called when the program has ended or is left to itself: hands on what it wrote, an unfinished last line too. Where somebody else still holds
  // the pipe, his output counts until nothing has come for `patience` milliseconds, at most ten times that long. The rest of it is dropped, but read:
  // a broken pipe would end him.
  void ShutDown(int patience);

 private:
  struct TSource {
    TFileHandle Pipe;
    TProgramLines Lines;
  };
  void Run();
  bool IsOpen() const;

  std::vector<TSource> FSources;
  const std::function<void()> FOnQuiet;
  std::atomic<int> FPatience = 0;
  TEvent FStop{TEvent::ManualReset};
  std::thread FThread;  // last, since it uses the others
};

// Feeds a program's standard input on a thread of its own, so that a program that doesn't read holds nobody up.
class TMwPipeWriter {
 public:
  TMwPipeWriter(TFileHandle pipe, TEncoding encoding);
  ~TMwPipeWriter();  // drops what the program has not taken
  void Write(std::string_view text) { FQueue.Push(std::string(text)); }

 private:
  void Run();
  TFileHandle FPipe;
  const TEncoding FEncoding;
  TMessageQueue<std::string> FQueue;
  TEvent FStop{TEvent::ManualReset};
  std::thread FThread;
};

}  // namespace Brantex
