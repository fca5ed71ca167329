#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Desktop {

class Picture;
class Windows;

/// A running program, or an installed one when it has no process.
struct App {
  std::optional<int32_t> pid;
  std::string id;        ///< what the system calls a bundle identifier: "org.xfce.mousepad"; empty when it has none
  std::string name;      ///< as a person knows it
  bool regular = false;  ///< has windows that a person switches to
  std::string folder;    ///< of its program file
  bool operator==(const App&) const = default;
};

/// The applications of the desktop. Any thread; without a display there are no running ones.
class Apps {
 public:
  /// Its end takes the call back.
  class Watch {
   public:
    virtual ~Watch() = default;
  };
  struct Program {
    std::string path;
    std::optional<std::string> version;
  };
  /// Missing when it was done, else the reason as a sentence.
  using Failure = std::optional<std::string>;

  virtual ~Apps() = default;

  virtual std::vector<App> running() = 0;
  /// The program of the active window; one with the id "com.apple.loginwindow" while the screen is locked.
  virtual std::optional<App> front() = 0;
  virtual std::optional<App> withId(std::string_view id) = 0;
  virtual std::optional<App> ofPid(int32_t pid) = 0;
  /// Calls when another program has come to the front, on a thread of its own; missing when none is left there.
  virtual std::unique_ptr<Watch> onFront(std::function<void(std::optional<App>)> call) = 0;

  /// By name, in the order of a person's lists.
  virtual std::vector<App> installed() = 0;
  /// Whether it offers a dictionary of commands for scripts.
  virtual bool scriptable(const App& app) = 0;
  virtual std::optional<Picture> icon(std::string_view id, int side) = 0;
  /// The program file of the first of these that is installed.
  virtual std::optional<Program> browser(const std::vector<std::string>& ids) = 0;

  /// Brings it to the front, and starts it first when it does not run.
  virtual Failure open(std::string_view id) = 0;
  /// In the named application, else in the one that the person chose for such addresses.
  virtual Failure openAddress(std::string_view address, std::optional<std::string_view> id) = 0;
  virtual Failure activate(int32_t pid) = 0;
  /// As if the person closed its windows: it may still ask about unsaved work.
  virtual Failure askToQuit(int32_t pid) = 0;
};

/// `locked` tells whether the screen is locked.
std::unique_ptr<Apps> makeApps(Windows& windows, std::function<bool()> locked);

}  // namespace Desktop
