#include "modelc/Emit.h"

#include <algorithm>
#include <cctype>
#include <set>
#include <stdexcept>

#include "modelc/Fit.h"

namespace Modelc {

namespace {

/// Types that keys of collections have.
std::set<Definition const*> keys(Models const& models) {
  std::set<Definition const*> found;
  auto const add = [&](auto const& self, std::vector<Member> const& body) -> void {
    for (auto const& member : body) {
      if (member.each) self(self, member.each->body);
      if (member.kind != Member::Kind::attribute || !member.attribute.held.key) continue;
      auto const* key = member.attribute.held.key->definition;
      // A key's fields have places too.
      if (key && found.insert(key).second) {
        for (auto const& field : key->body) {
          if (field.attribute.held.type.definition) found.insert(field.attribute.held.type.definition);
        }
      }
    }
  };
  for (auto const& definition : models.definitions) add(add, definition->body);
  return found;
}

/// The headers of what a model names and of what stands in that: all that its handlers look into.
class Seen {
 public:
  explicit Seen(Headers const& headers) : headers_(headers) {}

  void define(Definition const& definition) {
    if (!definition.trace.empty()) files_.insert("Trace/" + definition.trace + ".h");
    if (definition.isExtern && !definition.hasBody) return;
    add(definition);
    if (definition.of) add(*definition.of);
    members(definition.body);
  }
  void define(Enumeration const& enumeration) { files_.insert(headers_.of(enumeration)); }

  std::set<std::string> const& files() const { return files_; }

 private:
  void members(std::vector<Member> const& body) {
    for (auto const& member : body) {
      if (member.each) members(member.each->body);
      if (member.kind == Member::Kind::attribute && !isToCome(member.attribute)) add(member.attribute.held);
      if (member.operation.result) add(*member.operation.result);
      for (auto const& parameter : member.operation.parameters) add(parameter.held);
    }
  }
  void add(Held const& held) {
    add(held.type);
    if (held.key) add(*held.key);
  }
  void add(TypeName const& type) {
    type.definition ? add(*type.definition) : void(files_.insert(headers_.of(type)));
  }
  void add(Definition const& definition) {
    if (!files_.insert(headers_.of(definition)).second || definition.kind != Definition::Kind::entity) return;
    for (auto const* type : lineage(definition)) {
      for (auto const& member : type->body) {
        // Machines work on their own.
        auto const& held = member.attribute.held;
        bool const isState =
            member.kind == Member::Kind::attribute &&
            !(isObject(held.type) && held.type.definition->kind == Definition::Kind::machine);
        if (isState) add(held);
      }
    }
  }

  Headers const& headers_;
  std::set<std::string> files_;
};

std::string stem(std::string const& file) { return file.substr(0, file.rfind('.')); }

/// One source for each model.
struct Source {
  std::vector<std::string> files;
  std::string text;
  std::vector<std::string> types;
};

std::string modelHeader(Seen const& seen, std::string const& handwritten) {
  return "#pragma once\n\n" + includes({seen.files().begin(), seen.files().end()}) +
         "\n#if __has_include(\"" + handwritten + "\")\n#include \"" + handwritten + "\"\n#endif\n";
}

std::string sourceText(Source source, std::string const& header, Seen const& seen) {
  std::erase_if(source.files, [&](auto const& file) { return seen.files().contains(file); });
  std::string text = "#include \"" + header + "\"\n\n" + includes(source.files) + "\n" + source.text;
  if (source.types.empty()) return text;
  text += "namespace {\n\nVorl::VorlType const* const types[] = {\n";
  for (auto const& type : source.types) text += "    &" + type + ",\n";
  return text + "};\nVorl::Registration const registration(types);\n\n}  // namespace\n";
}

std::string traceHeader(std::string const& facility) {
  return "#pragma once\n\n#include \"vorl/Trace.h\"\n\nnamespace Trace {\n\ninline Vorl::TraceHandle " +
         facility + "{\"" + facility + "\"};\n\n}  // namespace Trace\n";
}

}  // namespace

Files emit(Models const& models, Headers const& headers) {
  Files files;
  std::map<std::string, Source> sources;
  std::map<std::string, Seen> seen;
  for (auto const& file : models.files) {
    sources[*file].files = {"vorl/Tables.h", "vorl/Enumeration.h", "vorl/Fields.h"};
    seen.emplace(*file, headers);
  }

  auto const add = [&](Place const& place, std::string const& header, std::string const& notifieeHeader,
                       Emitted const& emitted) {
    auto& source = sources[*place.file];
    files[header] = emitted.header;
    source.files.push_back(header);
    if (!emitted.notifiees.empty()) {
      files[notifieeHeader] = emitted.notifiees;
      source.files.push_back(notifieeHeader);
    }
    source.files.insert(source.files.end(), emitted.sourceFiles.begin(), emitted.sourceFiles.end());
    source.text += emitted.source;
    source.types.insert(source.types.end(), emitted.types.begin(), emitted.types.end());
  };

  for (auto const& enumeration : models.enumerations) {
    seen.at(*enumeration->place.file).define(*enumeration);
    add(enumeration->place, headers.of(*enumeration), "", emitEnumeration(*enumeration));
  }
  auto const keyTypes = keys(models);
  std::set<Definition const*> bases, streamed;
  for (auto const& definition : models.definitions) {
    if (definition->base) bases.insert(definition->base->definition);
    if (!definition->streamed) continue;
    for (auto const* type : lineage(*definition)) streamed.insert(type);
  }
  for (auto const& definition : models.definitions) {
    seen.at(*definition->place.file).define(*definition);
    if (!definition->trace.empty())
      files["Trace/" + definition->trace + ".h"] = traceHeader(definition->trace);
    if (definition->isExtern) continue;
    bool const isValue = definition->kind == Definition::Kind::value;
    add(definition->place, headers.of(*definition), headers.notifieeOf(*definition),
        isValue ? emitValue(*definition, headers, keyTypes.contains(definition.get()))
                : emitObject(*definition, headers, bases.contains(definition.get()),
                             streamed.contains(definition.get())));
  }
  for (auto const& [file, source] : sources) {
    auto const header = headers.beside(file) + ".h";
    bool const isOwn =
        files.emplace(header, modelHeader(seen.at(file), headers.beside(stem(file) + ".h"))).second;
    if (!isOwn) throw std::runtime_error(file + ": another model has the header " + header + " too");
    files[file + ".cpp"] = sourceText(source, header, seen.at(file));
  }
  for (auto& [file, text] : files) text = fitted(text);
  files["stream.txt"] = emitStream(models);
  return files;
}

std::string inNamespace(std::vector<std::string> const& space, std::string text) {
  auto const name = joined(space, "::");
  // Neighbours go by their plain names.
  auto const qualified = "::" + name + "::";
  for (std::size_t at = 0; (at = text.find(qualified, at)) != std::string::npos;) {
    bool const isWhole = at == 0 || !std::isalnum(static_cast<unsigned char>(text[at - 1]));
    isWhole ? void(text.erase(at, qualified.size())) : void(at += qualified.size());
  }
  return "namespace " + name + " {\n\n" + text + "\n}  // namespace " + name + "\n";
}

std::string indented(std::string const& text) {
  std::string result;
  bool atStart = true;
  for (char const character : text) {
    if (atStart && character != '\n') result += "  ";
    result += character;
    atStart = character == '\n';
  }
  return result;
}

std::string includes(std::vector<std::string> files) {
  std::ranges::sort(files);
  std::string text;
  std::string const* former = nullptr;
  for (auto const& file : files) {
    if (!file.empty() && (!former || *former != file)) text += "#include \"" + file + "\"\n";
    former = &file;
  }
  return text;
}

}  // namespace Modelc
