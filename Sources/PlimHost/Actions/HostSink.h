#pragma once

#include <atomic>

#include "Base/Threads/Task.h"
#include "Base/Time/Date.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Geometry.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Input/KeyboardOwner.h"
#include "PlimHost/Reader/AgentCopies.h"
#include "PlimHost/Reader/WorkedTexts.h"

namespace Desktop {
class Apps;
class Element;
class Windows;
}  // namespace Desktop
namespace PlimBrowserEngine {
class AgentBrowser;
}
namespace PlimCore {
class SecretFilter;
class SecretStore;
}  // namespace PlimCore

namespace plim_host {

class AXReader;
class InputPoster;
class KeyboardWatch;

/// Carries out on this desktop what the session core has admitted. It keeps when it last pressed something, and which
/// texts agents work in that hold hidden values: order and exclusion are the core's.
class HostSink : public PlimCore::InputSink {
 public:
  /// All of it outlives the sink.
  struct Services {
    const PlimCore::Policy& policy;
    PlimCore::SecretFilter& filter;
    AXReader& reader;
    InputPoster& input;
    KeyboardOwner& owner;
    Desktop::Apps& apps;
    Desktop::Windows& windows;
    Desktop::Clipboard& clipboard;
    KeyboardWatch& keyboard;
    PlimBrowserEngine::AgentBrowser* browser = nullptr;  ///< missing where there is none
    PlimCore::SecretStore* vault = nullptr;              ///< missing where there is none
  };

  explicit HostSink(Services services);

  void perform(const PlimCore::Action& action) override;
  /// Makes sure that the application is in front before each piece of what it gets, or works it behind the others.
  void perform(const PlimCore::Action& action, const std::string& inApp) override;
  void performQuietly(const PlimCore::Action& action, const std::optional<std::string>& inApp) override;
  std::shared_ptr<PlimCore::ShellJob> startShell(const std::string& command,
                                                 const PlimCore::Environment& environment) override;
  std::optional<int64_t> terminalOf(const PlimCore::Action& action, const std::optional<std::string>& inApp) override;
  std::optional<std::string> startedBy(const PlimCore::Action& action) override;
  void copy(const std::string& text, const std::string& written) override;
  bool pastesHidden(const PlimCore::Action& action, const PlimCore::KeyMeaning& meaning) override;
  bool showsNothing(const PlimCore::Action& action, const std::optional<std::string>& inApp) override;
  void conceal(const PlimCore::Action& action, const std::optional<std::string>& inApp) override;
  std::shared_ptr<const void> watchTexts(const PlimCore::Action& action, const std::optional<std::string>& inApp,
                                         const PlimCore::KeyMeaning& meaning) override;
  void endCommands() override;
  PlimCore::AppWindows windowsOf(const std::string& app) override;
  std::optional<uint32_t> windowOf(const PlimCore::Action& action) override;
  void personDid(PlimCore::HandUse what, double at) override;
  void agentComes(const std::string& app) override;
  std::optional<PlimCore::SignInPlace> place(const PlimCore::Action& action,
                                             const std::optional<std::string>& inApp) override;

 private:
  using Selection = Desktop::Clipboard::Selection;
  bool isHidden(Selection which);
  std::vector<Desktop::Element> fieldsOf(const PlimCore::Action& action, const std::optional<std::string>& app);
  bool isField(const PlimCore::Target& target);
  /// Whether the step could bring elsewhere what is selected or stands in a text.
  bool mayCarry(const PlimCore::Action& action, const PlimCore::KeyMeaning& meaning, const Desktop::Element& on);
  void refuseHidden(const PlimCore::Target& from);
  void requireDisplay(const PlimCore::Action& action);
  void inBrowser(const PlimCore::Action& action, const std::optional<std::string>& app);
  void bringIntoSight(const std::string& element);
  PlimCore::Target pointFor(const PlimCore::Target& target);
  PlimCore::Target reach(const std::string& element, Desktop::Point middle);
  void press(const std::string& id, const std::function<bool()>& press);
  void click(const PlimCore::Action::Click& click);
  void drag(const PlimCore::Action::Drag& drag);
  void press(const PlimCore::Action::Key& key);
  void show(const PlimCore::Action::Desktop& desktop);
  void setValue(const PlimCore::Action::SetValue& set);
  void setValue(const PlimCore::Action::SetValue& set, bool staysBehind);
  /// False when the pop-up button opens no list to press it in.
  /// Sends keys to the application in front that has the element, as `KeyFocus` wants them.
  std::function<void(const char* key)> keysTo(const std::string& element);
  bool pickChoice(const PlimCore::Action::SetValue& set);
  /// False when the pop-up button does not take it so either.
  bool typeChoice(const PlimCore::Action::SetValue& set);
  uint32_t frontWindow();
  void awaitOtherThan(uint32_t before);
  void chooseFromMenu(const std::vector<std::string>& path);
  void open(const std::string& bundleID);
  void open(const PlimCore::Action::OpenURL& address);
  void quit(const std::string& bundleID);
  void answerPrompt(const PlimCore::Action::AnswerPrompt& answer);

  struct Keyboard;
  void leaveMenus(const PlimCore::Action& action);
  void typeInFront(const std::string& given, const KeyboardOwner::Aim& aim);
  std::optional<bool> answersDialog();
  void refuseButton(std::string_view text);
  void refuseDialog(int typed);
  std::optional<Desktop::Element> fieldInFront();
  void typePiece(const std::string& piece, Keyboard& keyboard, int& typed);
  void typeIntoCells(std::string_view text, Keyboard& keyboard);
  void typeKeys(const std::string& piece, Keyboard& keyboard, bool linesStay);
  void behind(const PlimCore::Action& action, const std::string& app);
  void followFile(const PlimCore::Action& action, const std::optional<std::string>& app);

  const Services services_;
  WorkedTexts texts_;
  AgentCopies copies_;
  const Base::Date began_ = Base::Date::now();
  std::atomic<double> pressed_ = 0;  ///< on the monotonic clock
  /// Shared with the text on the clipboard, which programs may take later.
  const std::shared_ptr<Base::Tasks> pastes_ = std::make_shared<Base::Tasks>("pasting");
};

}  // namespace plim_host
