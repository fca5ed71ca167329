#include "Desktop/Apps/Ids.h"

#include <utility>

namespace Desktop {

namespace {

using Row = std::pair<std::string_view, std::string_view>;

constexpr Row browsers[] = {
    {"google-chrome", "com.google.Chrome"},
    {"com.google.Chrome", "com.google.Chrome"},
    {"google-chrome-beta", "com.google.Chrome.beta"},
    {"google-chrome-unstable", "com.google.Chrome.canary"},
    {"google-chrome-for-testing", "com.google.chrome.for.testing"},
    {"chromium", "org.chromium.Chromium"},
    {"chromium-browser", "org.chromium.Chromium"},
    {"org.chromium.Chromium", "org.chromium.Chromium"},
    {"microsoft-edge", "com.microsoft.edgemac"},
    {"com.microsoft.Edge", "com.microsoft.edgemac"},
    {"brave-browser", "com.brave.Browser"},
    {"com.brave.Browser", "com.brave.Browser"},
    {"firefox", "org.mozilla.firefox"},
    {"firefox-esr", "org.mozilla.firefox"},
};

/// The beginnings of the programs' names.
constexpr Row prompts[] = {
    {"polkit-", passwords},
    {"lxpolkit", passwords},
    {"lxqt-policykit-agent", passwords},
    {"xfce-polkit", passwords},
    {"mate-polkit", passwords},
    {"gcr-prompter", passwords},
    {"gcr4-ssh-askpass", passwords},
    {"gnome-keyring-prompt", passwords},
    {"pinentry", passwords},
    {"ssh-askpass", passwords},
    {"gnome-ssh-askpass", passwords},
    {"x11-ssh-askpass", passwords},
    {"ksshaskpass", passwords},
    {"kwalletd", passwords},
    {"xdg-desktop-portal", permissions},
};

}  // namespace

std::string idOfDesktopFile(std::string_view name) {
  for (auto& [file, id] : browsers) {
    if (file == name) return std::string(id);
  }
  return name.find('.') == name.npos ? "desktop." + std::string(name) : std::string(name);
}

std::string_view idOfPrompt(std::string_view program) {
  for (auto& [beginning, id] : prompts) {
    if (program.starts_with(beginning)) return id;
  }
  return "";
}

}  // namespace Desktop
