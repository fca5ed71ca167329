#include <fontconfig/fontconfig.h>

#include "Desktop/Session/Session.h"
#include "System/Library.h"

namespace Desktop {
namespace {

bool hasFontFor(const char* language) {
#define FONT_FUNCTION(name) auto* const name = library.get<decltype(Fc##name)>("Fc" #name)
  const System::Library library("libfontconfig.so.1");
  FONT_FUNCTION(NameParse);
  FONT_FUNCTION(ObjectSetCreate);
  FONT_FUNCTION(FontList);
  FONT_FUNCTION(PatternDestroy);
  FONT_FUNCTION(ObjectSetDestroy);
  FONT_FUNCTION(FontSetDestroy);
#undef FONT_FUNCTION
  const std::string wanted = std::string(":lang=") + language;
  FcPattern* pattern = NameParse(reinterpret_cast<const FcChar8*>(wanted.c_str()));
  FcObjectSet* nothing = ObjectSetCreate();
  FcFontSet* fonts = FontList(nullptr, pattern, nothing);
  const bool found = fonts && fonts->nfont > 0;
  if (fonts) FontSetDestroy(fonts);
  ObjectSetDestroy(nothing);
  PatternDestroy(pattern);
  return found;
}

}  // namespace

bool showsKorean() {
  static const bool shows = [] {
    try {
      return hasFontFor("ko");
    } catch (const std::runtime_error&) {
      return false;  // nothing is drawn here
    }
  }();
  return shows;
}

}  // namespace Desktop
