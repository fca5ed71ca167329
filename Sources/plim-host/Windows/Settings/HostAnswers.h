#pragma once

#include <QObject>
#include <cstdint>
#include <map>
#include <set>
#include <string>

namespace plim_host {

class SettingsButton;

/// Which buttons wait for the host: it counts what it dealt with, and each button that sent something waits for the
/// next count, so that nobody sends the same twice.
class HostAnswers : public QObject {
 public:
  explicit HostAnswers(double longest) : longest_(longest) {}

  /// The count that the host told last.
  void came(int64_t count);
  /// The button of this key sends something now.
  void await(const std::string& key);
  bool awaits(const std::string& key) const;

 private:
  friend SettingsButton;
  void refresh();

  const double longest_;  ///< in seconds
  int64_t count_ = 0;
  int64_t presses_ = 0;
  struct Pressed {
    int64_t count, number;
  };
  std::map<std::string, Pressed> pressed_;
  std::set<SettingsButton*> buttons_;
};

}  // namespace plim_host
