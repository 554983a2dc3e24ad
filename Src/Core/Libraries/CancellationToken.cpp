/*
 * Builds cancellation sources through a maker function held in one atomic for the whole process,
 * so a newly registered class serves later calls of Create while existing sources keep their
 * tokens.
 */
#include "Core/Libraries/CancellationToken.h"

namespace Brantex::TCancellationTokenSourceFactory {
namespace {

std::shared_ptr<TCancellationTokenBase> MakeUsualToken() { return std::make_shared<TCancellationToken>(); }
std::atomic<TCancellationTokenClass> tokenClass = &MakeUsualToken;

template <class T>
std::shared_ptr<T> Require(const std::shared_ptr<TCancellationTokenBase>& token, const char* name) {
  auto result = std::dynamic_pointer_cast<T>(token);
  if (!result) throw Exception(std::string("Registered Token class does not implement required interface ") + name);
  return result;
}

}  // namespace

void RegisterTokenClass(TCancellationTokenClass value) { tokenClass = value; }

TCancellationTokenSource Create() {
  std::shared_ptr<TCancellationTokenBase> token = tokenClass.load()();
  // Asks for the read side first, so a class with neither interface is reported as lacking
  // ICancellationToken.
  Require<ICancellationToken>(token, "ICancellationToken");
  return TCancellationTokenSource(Require<ICancellationTokenManage>(token, "ICancellationTokenManage"));
}

}  // namespace Brantex::TCancellationTokenSourceFactory
