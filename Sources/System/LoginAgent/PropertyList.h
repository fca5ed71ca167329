#pragma once

#include <string>
#include <string_view>

#include "Base/JSON/JSON.h"

/// Property lists in their XML form, as JSON values: objects, lists, texts, whole numbers, true and false.
namespace System::PropertyList {

std::string text(const Base::JSON& value);

/// Throws JSONError when the text is no property list, or holds dates or data.
Base::JSON parse(std::string_view text);

}  // namespace System::PropertyList
