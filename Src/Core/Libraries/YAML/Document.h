#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Libraries/YAML/Classes.h"
#include "Core/Libraries/YAML/Options.h"

namespace Brantex {

// "%YAML 1.2"
struct TYAMLVersionDirective {
  int Major = 1, Minor = 2;
  std::string ToString() const { return std::to_string(Major) + "." + std::to_string(Minor); }
  bool IsCompatible(const TYAMLVersionDirective& other) const;  // both are 1.1 or 1.2
};

// "%TAG !e! tag:example,2000:"
struct TYAMLTagDirective {
  std::string Prefix;
  std::string Handle;
  std::string ToString() const { return Handle + " " + Prefix; }
};

// A tree of nodes with the directives that stood before it and the options that it is written with.
class TYAMLDocument {
 public:
  TYAMLDocument() : TYAMLDocument(std::make_shared<TYAMLSequence>()) {}
  explicit TYAMLDocument(TYAMLNode root, TYAMLVersionDirective version = {}, std::vector<TYAMLTagDirective> tagDirectives = {});

  const TYAMLNode& GetRoot() const { return FRoot; }
  const TYAMLVersionDirective& GetVersion() const { return FVersion; }
  std::vector<TYAMLTagDirective>& GetTagDirectives() { return FTagDirectives; }
  const std::vector<TYAMLTagDirective>& GetTagDirectives() const { return FTagDirectives; }
  TYAMLEmitOptions& GetOptions() { return FOptions; }
  const TYAMLEmitOptions& GetOptions() const { return FOptions; }

  bool IsMapping() const { return FRoot->IsMapping(); }
  bool IsSequence() const { return FRoot->IsSequence(); }
  bool IsSet() const { return FRoot->IsSet(); }
  bool IsScalar() const { return FRoot->IsScalar(); }
  bool IsNull() const { return FRoot->IsNull(); }
  std::shared_ptr<TYAMLMapping> AsMapping() const { return FRoot->AsMapping(); }
  std::shared_ptr<TYAMLSequence> AsSequence() const { return FRoot->AsSequence(); }
  std::shared_ptr<TYAMLSet> AsSet() const { return FRoot->AsSet(); }

  std::shared_ptr<TYAMLSequence> Query(std::string_view path) const;  // from the root; see TYAMLPathProcessor
  bool QuerySingle(std::string_view path, TYAMLNode& value) const;
  std::string ToYAMLString() const;
  void WriteToFile(const std::string& fileName) const;

 private:
  TYAMLNode FRoot;
  TYAMLVersionDirective FVersion;
  std::vector<TYAMLTagDirective> FTagDirectives;
  TYAMLEmitOptions FOptions;
};

}  // namespace Brantex
