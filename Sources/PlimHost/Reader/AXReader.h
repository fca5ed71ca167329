#pragma once

#include <sys/types.h>

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "PlimCore/Outline/AXSnapshot.h"
#include "PlimCore/Shared/Errors.h"
#include "System/Processes/Programs.h"

namespace Desktop {
class Apps;
struct App;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
class SecretFilter;
}  // namespace PlimCore

namespace plim_host {

/// Reads other applications' windows into outlines, and knows which element each id of an outline names. What can be
/// done with the elements stands in the other headers of this folder.
///
/// Any thread may call, and a call lasts as long as the application takes to answer: applications are asked side by
/// side, so one that hangs holds up nobody who reads another. What agents read when something fails is the message of
/// the exception, a PlimCore::AgentError.
class AXReader {
 public:
  /// All references outlive the reader.
  struct Services {
    const PlimCore::Policy& policy;
    Desktop::Accessibility& accessibility;
    Desktop::Windows& windows;
    Desktop::Apps& apps;
    const PlimCore::SecretFilter& filter;
    std::function<void(const std::string&)> log;  ///< a line; returns at once
    /// Whether an agent's command started the program. It can tell anything of itself.
    std::function<bool(pid_t)> isAgents = System::isInAgentShell;
  };
  /// What a reading is to cover.
  struct Scope {
    std::optional<std::string> app;  ///< a bundle id; the application in front when missing
    std::optional<uint32_t> window;  ///< goes before `app`
    bool allWindows = false;
    std::optional<int64_t> maxDepth;
    std::optional<std::string> search;  ///< looked for also in what is too large to be read whole
  };
  /// Whether an element has to be where the agent saw it. What needs no pointer can be done anywhere.
  enum class Place { same, any };
  struct Live {
    Desktop::Element element;
    std::optional<PlimCore::AXNode::Rect> frame;  ///< as it is now
  };

  /// What an agent copies out of a field that it reads, within a time of the monotonic clock.
  struct OpenCopy {
    int32_t pid = 0;
    std::string text = {};
    double from = 0, to = 0;
  };

  explicit AXReader(Services services) : services_(std::move(services)) {}

  const Services& services() const { return services_; }
  Desktop::Accessibility& accessibility() const { return services_.accessibility; }
  const PlimCore::Policy& policy() const { return services_.policy; }

  /// The ids of its elements can be used until so many newer snapshots were taken, or it is forgotten.
  PlimCore::AXSnapshot read(const Scope& scope);
  void forget(std::string_view snapshot);

  /// The element that an id names. Throws when it is no more what it was when it was read, and HandsOff in
  /// applications whose prompts only the person answers.
  Live live(const std::string& id, Place place = Place::same);
  /// To be told after each step of an agent: what it scrolled or pushed aside may be worked on where it is now.
  void forgetPlaces();
  /// The same, and whether it may have sorted a list anew.
  void endStep(bool maySort = true);
  /// The application that the element belongs to; missing for ids that are not known any more.
  std::optional<std::string> appOf(const std::string& id);
  /// What the element shows now, without any check but that it exists; missing when it does not.
  std::optional<Desktop::Properties> properties(const std::string& id);
  /// The same for the element itself.
  std::optional<Desktop::Element> element(const std::string& id);
  /// The fields of a program, by its name on the accessibility bus, in which agents have seen that a value is hidden.
  std::vector<Desktop::Element> coveredFields(const std::string& program);

  /// The last one. With the next step of an agent its time is over.
  std::optional<OpenCopy> openCopy();
  void noteCopy(OpenCopy copy);
  void endCopy();

  /// Throws PermissionMissing when applications cannot be read at all.
  void requireTrust() const;
  /// Does that, and anew for as long as a program is busy that it asks. Throws when one stays so: an answer that is not
  /// given in time is none.
  void untilTold(const std::function<void()>& look) const;
  /// The application with that bundle id, or the one in front. Throws when it does not run, or none is in front.
  Desktop::App app(const std::optional<std::string>& id) const;
  /// Its element; missing for ourselves and for programs that do not show themselves.
  std::optional<Desktop::Element> application(const Desktop::App& app) const;
  /// Its windows, from front to back behind the one in which its keys go.
  std::vector<Desktop::Element> windowsOf(const Desktop::App& app, const Desktop::Element& application) const;
  /// The element that has the keyboard in the application in front. Throws when there is none.
  Desktop::Element focusedElement() const;
  /// The application that the element belongs to, with a name in any case.
  Desktop::App owner(const Desktop::Element& element) const;
  /// The number of the window that it lies in.
  std::optional<uint32_t> windowOf(const Desktop::Element& element) const;
  /// Throws when a dialog holds up the window of the element, which the message calls `id`.
  void checkNotWaiting(const Desktop::App& app, const Desktop::Element& element, const std::string& id) const;
  /// Whether the action was done; false when the element does not take it, and nothing happened. `what` names the
  /// element in the messages of the exceptions: it is gone, or the action may have been done.
  bool perform(std::string_view action, const Desktop::Element& element, const std::string& what) const;

 private:
  /// An element as it was when it was read.
  struct Seen {
    Desktop::Element element;
    std::string role;
    std::string label;
    std::optional<PlimCore::AXNode::Rect> frame;
    bool isCovered = false;  ///< a field with a value in it that is hidden from agents

    bool isRow() const { return role == "AXRow" || role == "AXCell"; }
    /// Throws when the element, called `id` by the agent, is gone, or has become another: programs take the name of one
    /// that is gone for a new one, and fill the rows of a list with other contents.
    void check(const Desktop::Properties& now, const std::string& id) const;
  };
  struct Snapshot {
    std::string id;
    std::vector<Seen> seen;  ///< the element with handle 1 first
  };
  struct Subject;
  /// When a program last named the rows of its lists anew.
  struct Renewal {
    std::string program;
    double at = 0, took = 0;
    bool inStep = false;  ///< for the step that is under way
    bool isOld = true;    ///< an agent may have sorted a list since
  };

  Seen seen(const std::string& id);
  Desktop::Code renewNames(const Desktop::Element& inside, bool inStep, bool sparesMany);
  void renewQuickNames(const Desktop::Element& window);
  void requireNames(const Desktop::Element& row, const std::string& id);
  bool hidesValue(const Desktop::Properties& field, const PlimCore::TextPlace& at) const;
  void keep(std::string id, const Desktop::Tree& tree, const PlimCore::TextPlace& at);
  Subject subjectOf(const Scope& scope);
  void askForWeb(const Desktop::App& app);
  void awaitPage(const Desktop::App& app) const;
  void searchBehind(const std::vector<Desktop::Element>& windows, const std::string& text, Desktop::Tree& tree,
                    PlimCore::AXSnapshot& snapshot) const;

  const Services services_;
  Base::Monitor monitor_;
  std::deque<Snapshot> snapshots_ GUARDED_BY(monitor_);  // the oldest first
  std::set<pid_t> webAsked_ GUARDED_BY(monitor_);
  std::optional<OpenCopy> copy_ GUARDED_BY(monitor_);
  Renewal renewal_ GUARDED_BY(monitor_);
};

/// What an agent reads when the reader itself could not do something.
struct AXFailure : PlimCore::AgentError {
  using AgentError::AgentError;

  static AXFailure noApp(const std::string& app);
  static AXFailure noFrontmost();
  static AXFailure noFrame(const std::string& id);
  static AXFailure notSettable(const std::string& id);
  static AXFailure noMenu(const std::vector<std::string>& missing, const std::vector<std::string>& choices);
  static AXFailure noMenuBar(const std::string& app);
  static AXFailure mute(const std::string& app);
  static AXFailure notFilled(const std::string& menu);
  static AXFailure refused(const std::string& what, Desktop::Code code);
};

/// A pop-up button offers the choice, and does not take it as it was given.
struct ChoiceNotTaken : AXFailure {
  using AXFailure::AXFailure;
};

}  // namespace plim_host
