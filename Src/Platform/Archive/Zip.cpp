#include <zip.h>

#include "Platform/Archive/Module.h"

namespace Brantex {
namespace {

[[noreturn]] void Fail(zip_error_t* error) {
  std::string message = zip_error_strerror(error);
  zip_error_fini(error);
  throw EZipError(message);
}

[[noreturn]] void Fail(zip_t* archive) { throw EZipError(zip_strerror(archive)); }

struct TDiscard {
  void operator()(zip_t* archive) const { zip_discard(archive); }
  void operator()(zip_source_t* source) const { zip_source_free(source); }
  void operator()(zip_file_t* file) const { zip_fclose(file); }
};
using TArchive = std::unique_ptr<zip_t, TDiscard>;
using TSource = std::unique_ptr<zip_source_t, TDiscard>;

// An archive over bytes in memory; `source` keeps hold of them after the archive is closed.
TArchive Open(TSource& source, std::string_view bytes, int flags) {
  zip_error_t error;
  zip_error_init(&error);
  source.reset(zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error));
  if (!source) Fail(&error);
  TArchive archive(zip_open_from_source(source.get(), flags, &error));
  if (!archive) Fail(&error);
  zip_source_keep(source.get());
  return archive;
}

template <class F>
std::string ReadAll(F read, size_t most = std::string::npos) {
  std::string out;
  char block[65536];
  for (;;) {
    zip_int64_t got = read(block, sizeof block);
    if (got < 0) throw EZipError("The archive is damaged");
    if (got == 0) return out;
    if (size_t(got) > most - out.size()) throw EZipError("The file in the archive is too large");
    out.append(block, size_t(got));
  }
}

std::string Pack(const std::string& name, std::string_view bytes, const std::string& password) {
  TSource result;
  TArchive archive = Open(result, {}, ZIP_TRUNCATE);
  zip_source_t* content = zip_source_buffer(archive.get(), bytes.data(), bytes.size(), 0);
  if (!content) Fail(archive.get());
  zip_int64_t index = zip_file_add(archive.get(), name.c_str(), content, ZIP_FL_ENC_UTF_8);
  if (index < 0) {
    zip_source_free(content);
    Fail(archive.get());
  }
  if (zip_set_file_compression(archive.get(), zip_uint64_t(index), ZIP_CM_DEFLATE, 6) != 0) Fail(archive.get());
  if (!password.empty() && zip_file_set_encryption(archive.get(), zip_uint64_t(index), ZIP_EM_TRAD_PKWARE, password.c_str()) != 0)
    Fail(archive.get());
  if (zip_close(archive.get()) != 0) Fail(archive.get());
  archive.release();
  if (zip_source_open(result.get()) != 0) Fail(zip_source_error(result.get()));
  return ReadAll([&](char* block, size_t size) { return zip_source_read(result.get(), block, size); });
}

std::optional<std::string> Unpack(std::string_view bytes, const std::string& name, const std::string& password, size_t most) {
  TSource source;
  TArchive archive = Open(source, bytes, ZIP_RDONLY);
  if (zip_get_num_entries(archive.get(), 0) == 0) return {};
  zip_int64_t index = std::max<zip_int64_t>(0, zip_name_locate(archive.get(), name.c_str(), ZIP_FL_NOCASE));
  if (!password.empty()) zip_set_default_password(archive.get(), password.c_str());
  std::unique_ptr<zip_file_t, TDiscard> file(zip_fopen_index(archive.get(), zip_uint64_t(index), 0));
  if (!file) Fail(archive.get());
  return ReadAll([&](char* block, size_t size) { return zip_fread(file.get(), block, size); }, most);
}

}  // namespace

extern "C" const TArchiveModule CorvaneModule;
const TArchiveModule CorvaneModule{Pack, Unpack};

}  // namespace Brantex
