#pragma once

#include <functional>
#include <string>

#include "Desktop/Geometry.h"
#include "PlimCore/Actions/Action.h"
#include "PlimHost/Actions/SinkServices.h"

namespace plim_host {

class TextGuard;

/// Works elements of the screen: through accessibility where that does it, else with the pointer and keys.
class ElementHands {
 public:
  /// `type` types a text for an application into what has the keyboard.
  using Type = std::function<void(const std::string& text, const std::string& app)>;
  ElementHands(const SinkServices& services, TextGuard& guard, Type type)
      : services_(services), guard_(guard), type_(std::move(type)) {}

  void click(const PlimCore::Action::Click& click);
  void drag(const PlimCore::Action::Drag& drag);
  void setValue(const PlimCore::Action::SetValue& set);
  /// An element's middle, once it is in sight, or the point as it is.
  PlimCore::Target pointFor(const PlimCore::Target& target);
  /// A menu that a button of a window behind opens closes again: the person's next letters would choose in it. Throws
  /// OpensBehind then. `press` tells whether it pressed the element.
  void press(const std::string& id, const std::function<bool()>& press);

 private:
  void bringIntoSight(const std::string& element);
  PlimCore::Target reach(const std::string& element, Desktop::Point middle);
  void setValue(const PlimCore::Action::SetValue& set, bool staysBehind);
  /// Sends keys to the application in front that has the element, as `KeyFocus` wants them.
  std::function<void(const char* key)> keysTo(const std::string& element);
  /// False when the pop-up button opens no list to press it in.
  bool pickChoice(const PlimCore::Action::SetValue& set);
  /// False when the pop-up button does not take it so either.
  bool typeChoice(const PlimCore::Action::SetValue& set);

  const SinkServices services_;
  TextGuard& guard_;
  const Type type_;
};

}  // namespace plim_host
