#pragma once

#include <string>
#include <vector>

#include "Base/Files/Files.h"

namespace System {

/// Runs a program for as long as its user is logged in, as a property list describes it: Label, ProgramArguments,
/// WorkingDirectory, StandardOutPath. A small keeper process starts it at login, and again whenever it ends. Only one
/// of a label runs; a new one takes the old one's place. It ends with the display on which it was started.
class LoginAgent {
 public:
  /// `keeper` is a program that hands its arguments behind the word "keeper" to `keep`. At login `starter` runs it,
  /// which is given all of that.
  LoginAgent(Base::Path keeper, Base::Path starter) : keeper_(std::move(keeper)), starter_(std::move(starter)) {}

  struct Answer {
    int status = 0;
    std::string output;
  };
  /// "bootstrap" DOMAIN FILE starts what the file describes, now and at each login; "bootout" TARGET ends that.
  /// "stop" TARGET ends it until the next login, or the next "bootstrap".
  /// "kickstart" "-k" TARGET starts the program anew. "print" TARGET tells its state and process id, and fails when
  /// nothing of that label runs. A target is the domain, a slash and the label.
  Answer launchctl(const std::vector<std::string>& words) const;

  /// The keeper of one property list, until it is told to end. Gives the exit status.
  static int keep(const std::vector<std::string>& arguments);

 private:
  Answer start(const Base::Path& description) const;

  const Base::Path keeper_, starter_;
};

}  // namespace System
