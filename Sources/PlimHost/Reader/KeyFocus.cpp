#include "PlimHost/Reader/KeyFocus.h"

#include <optional>

#include "Base/Threads/Within.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/Surroundings.h"

namespace plim_host {
namespace {

using Desktop::Element;
using Press = std::function<void(const char* key)>;

/// The keyboard on its way from one element to the next.
class Way {
 public:
  Way(AXReader& reader, Element application, const Press& press)
      : reader_(reader), application_(std::move(application)), press_(press) {}

  const std::optional<Element>& now() const { return now_; }

  /// False when the keyboard stays where it is, or a text there would take the key.
  bool go(const char* key) {
    if (!now_ || reader_.accessibility().readContents(*now_).ownRole() == "AXTextArea") return false;
    press_(key);
    const std::optional<Element> before = now_;
    return Base::within(reader_.policy().typeInsertWait, reader_.policy().typeKeyPoll,
                        [&] { return (now_ = focused()) != before && now_; });
  }

  /// Goes on until `isThere`, but not around.
  template <class IsThere>
  bool goTo(const char* key, int most, IsThere isThere) {
    const std::optional<Element> first = now_;
    for (int i = 0; i < most; i++) {
      if (now_ && isThere(*now_)) return true;
      if (!go(key) || now_ == first) return false;
    }
    return false;
  }

 private:
  std::optional<Element> focused() { return reader_.accessibility().focused(application_).value; }

  AXReader& reader_;
  const Element application_;
  const Press& press_;
  std::optional<Element> now_ = focused();
};

}  // namespace

bool focusByKeys(AXReader& reader, const std::string& id, const Press& press) {
  constexpr int mostFields = 40, mostRows = 60;
  if (id == PlimCore::ElementID::focused) return false;
  Desktop::Accessibility& accessibility = reader.accessibility();
  Element element = reader.live(id, AXReader::Place::any).element;
  if (!accessibility.placesAreRough(element)) return false;
  const auto application = activeApplication(reader, element);
  if (!application) return false;
  Way way(reader, *application, press);
  if (accessibility.readContents(element).role == "AXCell")
    element = enclosing(reader, element, {"AXRow"}).value_or(element);
  if (accessibility.readContents(element).role != "AXRow") {
    return way.goTo("tab", mostFields, [&](const Element& each) { return each == element; });
  }
  // Of a list one row takes the keyboard, and hands it on to those beside it.
  const std::optional<Element> list = accessibility.parent(element).value;
  const bool isInList = way.goTo("tab", mostFields, [&](const Element& each) {
    return accessibility.readContents(each).role == "AXRow" && accessibility.parent(each).value == list;
  });
  if (!isInList) return false;
  const auto top = [&](const Element& each) { return accessibility.read(each).frame.value_or(Desktop::Rectangle()).y; };
  const char* key = top(*way.now()) < top(element) ? "down" : "up";
  return way.goTo(key, mostRows, [&](const Element& each) { return each == element; });
}

bool clickByKeys(AXReader& reader, const std::string& id, const Press& press) {
  const Desktop::Properties its = reader.accessibility().readContents(reader.live(id).element);
  const bool isBox = its.role == "AXCheckBox" || its.role == "AXRadioButton";
  const bool isRow = its.role == "AXRow" || its.role == "AXCell";
  if (!isBox && !isRow && its.ownRole() != "AXTextField" && its.ownRole() != "AXSecureTextField") return false;
  if (!focusByKeys(reader, id, press)) return false;
  if (isBox) press("space");
  return true;
}

}  // namespace plim_host
