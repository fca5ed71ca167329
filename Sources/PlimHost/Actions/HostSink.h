#pragma once

#include <atomic>

#include "PlimCore/Session/Interfaces.h"
#include "PlimHost/Actions/ElementHands.h"
#include "PlimHost/Actions/TextGuard.h"
#include "PlimHost/Actions/Typist.h"

namespace plim_host {

/// Carries out on this desktop what the session core has admitted. Each kind of action goes to whoever does
/// it; order and exclusion are the core's.
class HostSink : public PlimCore::InputSink {
 public:
  explicit HostSink(SinkServices services) : services_(services) {}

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
  void requireDisplay(const PlimCore::Action& action);
  void leaveMenus(const PlimCore::Action& action);
  void press(const PlimCore::Action::Key& key);
  void show(const PlimCore::Action::Desktop& desktop);
  uint32_t frontWindow();
  void awaitOtherThan(uint32_t before);
  void chooseFromMenu(const std::vector<std::string>& path);
  void answerPrompt(const PlimCore::Action::AnswerPrompt& answer);
  void behind(const PlimCore::Action& action, const std::string& app);

  const SinkServices services_;
  TextGuard guard_{services_};
  Typist typist_{services_};
  ElementHands hands_{services_, guard_, [this](const std::string& text, const std::string& app) {
                        perform({PlimCore::Action::Type{text}}, app);
                      }};
  std::atomic<double> pressed_ = 0;  ///< when it last pressed something, on the monotonic clock
};

}  // namespace plim_host
