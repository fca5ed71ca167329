#include "System/LoginAgent/PropertyList.h"

#include <fmt/format.h>
#include <glib.h>

#include <vector>

#include "Base/Text/Text.h"

namespace System::PropertyList {
namespace {

using Base::JSON;

std::string escaped(std::string_view text) {
  std::string out = Base::replaced(text, "&", "&amp;");
  return Base::replaced(Base::replaced(out, "<", "&lt;"), ">", "&gt;");
}

void write(std::string& out, const JSON& value, size_t depth) {
  const std::string indent(depth, '\t');
  if (const JSON::Object* members = value.object()) {
    out += indent + "<dict>\n";
    for (const auto& [key, member] : *members) {
      out += fmt::format("{}\t<key>{}</key>\n", indent, escaped(key));
      write(out, member, depth + 1);
    }
    out += indent + "</dict>\n";
  } else if (const JSON::Array* list = value.array()) {
    out += indent + "<array>\n";
    for (const JSON& each : *list) write(out, each, depth + 1);
    out += indent + "</array>\n";
  } else if (const std::string* text = value.string()) {
    out += fmt::format("{}<string>{}</string>\n", indent, escaped(*text));
  } else if (value.boolean()) {
    out += fmt::format("{}<{}/>\n", indent, *value.boolean() ? "true" : "false");
  } else {
    out += fmt::format("{}<integer>{}</integer>\n", indent, value.encoded());
  }
}

/// Builds the value while the elements come.
class Reader {
 public:
  JSON result() {
    if (!isDone_) throw Base::JSONError("the property list holds no value");
    return std::move(result_);
  }

  void begin(std::string_view element) {
    if (open_.size() > size_t{JSON::deepest}) throw Base::JSONError("the property list is too deep");
    open_.push_back({std::string(element)});
  }
  void text(std::string_view text) {
    if (!open_.empty()) open_.back().text += text;
  }
  void end() {
    Element element = std::move(open_.back());
    open_.pop_back();
    if (element.name == "plist") return;
    if (element.name == "key" && !open_.empty()) {
      open_.back().key = std::move(element.text);
      return;
    }
    JSON value = valueOf(element);
    if (open_.empty() || open_.back().name == "plist") {
      result_ = std::move(value);
      isDone_ = true;
    } else if (open_.back().name == "dict") {
      open_.back().members[open_.back().key] = std::move(value);
    } else {
      open_.back().list.push_back(std::move(value));
    }
  }

 private:
  struct Element {
    std::string name, text = {}, key = {};
    JSON::Object members = {};
    JSON::Array list = {};
  };

  static JSON valueOf(Element& element) {
    if (element.name == "dict") return std::move(element.members);
    if (element.name == "array") return std::move(element.list);
    if (element.name == "string") return std::move(element.text);
    if (element.name == "true" || element.name == "false") return element.name == "true";
    const std::optional<int64_t> number = Base::wholeNumber(Base::trimmed(element.text));
    if (element.name == "integer" && number) return *number;
    throw Base::JSONError("the property list holds a value that is not known here: " + element.name);
  }

  std::vector<Element> open_;
  JSON result_;
  bool isDone_ = false;
};

/// No exception may pass through the library: it becomes the library's error.
template <class Work>
void guarded(void* reader, GError** error, Work work) {
  try {
    work(*static_cast<Reader*>(reader));
  } catch (const Base::JSONError& problem) {
    g_set_error_literal(error, G_MARKUP_ERROR, G_MARKUP_ERROR_INVALID_CONTENT, problem.what());
  }
}

}  // namespace

std::string text(const JSON& value) {
  std::string out = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n";
  write(out, value, 0);
  return out + "</plist>\n";
}

JSON parse(std::string_view text) {
  const GMarkupParser parser = {
      .start_element = [](GMarkupParseContext*, const char* name, const char**, const char**, void* reader,
                          GError** error) { guarded(reader, error, [&](Reader& it) { it.begin(name); }); },
      .end_element = [](GMarkupParseContext*, const char*, void* reader,
                        GError** error) { guarded(reader, error, [](Reader& it) { it.end(); }); },
      .text = [](GMarkupParseContext*, const char* text, gsize size, void* reader,
                 GError** error) { guarded(reader, error, [&](Reader& it) {
                                     it.text({text, size});
                                   }); },
      .passthrough = nullptr,
      .error = nullptr};
  Reader reader;
  GError* error = nullptr;
  GMarkupParseContext* context = g_markup_parse_context_new(&parser, GMarkupParseFlags(0), &reader, nullptr);
  const bool good = g_markup_parse_context_parse(context, text.data(), gssize(text.size()), &error) &&
                    g_markup_parse_context_end_parse(context, &error);
  g_markup_parse_context_free(context);
  if (good) return reader.result();
  const std::string why = error->message;
  g_error_free(error);
  throw Base::JSONError(why);
}

}  // namespace System::PropertyList
