#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PlimCore/Outline/TextCursor.h"
#include "PlimCore/Shared/SignInPlace.h"

namespace Desktop {
class Element;
}

namespace plim_host {

class AXReader;

/// The field that has the keyboard.
struct FocusedField {
  std::string app;  ///< the name of its application
  std::optional<std::string> role;
  std::optional<std::string> subrole;
  std::optional<std::string> label;
  std::string mark;                 ///< names the field for as long as it lives, and shows or hides what it holds
  std::optional<std::string> page;  ///< the address of the web page that it lies in
  std::optional<std::string> bundle;
  std::string window;           ///< the title of the one that it lies in
  std::optional<int64_t> held;  ///< how many characters it holds
  bool isAgents = false;        ///< a command of an agent started its application

  /// Where a login that is typed here is used; missing where an agent could read it.
  std::optional<PlimCore::SignInPlace> place() const;
  bool operator==(const FocusedField&) const = default;
};

/// The address of the page that an element lies in, "about:blank" when the page tells none; missing outside of pages.
std::optional<std::string> pageOf(AXReader& reader, const Desktop::Element& element);
/// What has the keyboard there, or in the application in front.
std::optional<Desktop::Element> focusedElement(AXReader& reader, const std::optional<std::string>& app);
/// In the application with that bundle id, else in the one in front, also when the named one does not run: what is
/// typed for one application looks at `bundle` first.
std::optional<FocusedField> focusedField(AXReader& reader, const std::optional<std::string>& app);
/// Whether the text that has the keyboard there holds nothing but what is selected, a document with all of its
/// paragraphs. Missing when it cannot be told.
std::optional<bool> isEmptyText(AXReader& reader, const std::string& app);
/// The text of many lines that has the keyboard there, of an office program its paragraph with a line break where
/// others stand before or behind it. Missing for terminals and hidden texts.
std::optional<PlimCore::TextCursor> textCursor(AXReader& reader, const std::string& app);
/// Where a value set on that element lands; also for "focused".
std::optional<PlimCore::SignInPlace> place(AXReader& reader, const std::string& id);

}  // namespace plim_host
