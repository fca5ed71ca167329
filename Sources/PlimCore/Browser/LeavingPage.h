#pragma once

#include <string>

#include "PlimCore/Browser/Block.h"

/// The question of a page that is left with something unsaved. It has no words of its own: browsers ask in theirs.
namespace PlimCore::LeavingPage {

inline constexpr std::string_view question = "이 페이지를 떠날까요?";

/// The words of a dialog as agents read them.
inline std::string told(const Block& dialog) {
  return dialog.detail == question ? "Leave this page? What was changed in it may be lost" : dialog.detail;
}

}  // namespace PlimCore::LeavingPage
