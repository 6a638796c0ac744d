#pragma once

#include "modelc/Cpp.h"

// From checked models to C++. Generated code names things; what they do stands once in platform/vorl.

namespace Modelc {

/// The text of the generated files by their names. Nothing in it depends on more than the models.
using Files = std::map<std::string, std::string>;

/// Everything of a run.
Files emit(Models const& models, Headers const& headers);

/// What a type gives to the header of its own, to its notifiees' header and to the source of its model.
struct Emitted {
  std::string header;
  std::string notifiees;
  std::string source;
  std::vector<std::string> sourceFiles;  ///< that the source includes besides
  std::vector<std::string> types;        ///< descriptors to be registered
};

Emitted emitEnumeration(Enumeration const& enumeration);
Emitted emitValue(Definition const& value, Headers const& headers, bool isKey);
/// A base's operations can be overridden. The members of streamed types and their bases cross the stream.
Emitted emitObject(Definition const& object, Headers const& headers, bool isBase, bool isStreamed);

/// What both sides of the stream must take alike, a line each: the members of streamed types by their numbers,
/// what these are made from, the fields of their values, and enumerators.
std::string emitStream(Models const& models);

/// "namespace A::B {", the text, and the end.
std::string inNamespace(std::vector<std::string> const& space, std::string text);
/// The text with each line two blanks further in.
std::string indented(std::string const& text);
/// Includes, sorted and each once.
std::string includes(std::vector<std::string> files);

/// The functions of an enumeration: what stands in the scope it is declared in, and what stands in its
/// namespace.
struct EnumerationText {
  std::string declaration;  ///< the enumeration and the functions of its scope
  std::string functions;    ///< declared in its namespace
  std::string source;
};
EnumerationText enumerationText(Enumeration const& enumeration);

}  // namespace Modelc
