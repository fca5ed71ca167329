#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Shared/FewLines.h"
#include "PlimHost/Log/Log.h"
#include "PlimLink/QUICLink.h"

namespace plim_host {

/// Stands between devices' links and the host's loop. What paired devices say goes through. All others are answered
/// here, so that strangers take nothing of the loop, the files and the log: only one that has read the code that this
/// machine shows gets further.
class StrangerGate {
 public:
  using Link = std::shared_ptr<PlimLink::QUICLink>;

  /// A device that knows the code.
  struct Wish {
    std::string key;
    std::string request;  ///< its PairRequest, as it came
    std::string hello;    ///< the same; empty when it has said none
  };
  /// Called in the order in which things happened on a link. They return at once.
  struct Services {
    std::function<void(const Link&, PlimLink::LinkEvent)> pass;
    std::function<void(const Link&, Wish)> pair;
  };

  StrangerGate(Services services, const std::vector<PlimCore::DeviceRoster::Device>& paired)
      : services_(std::move(services)) {
    knows(paired);
  }

  /// These devices are paired from now on, and no others. Any thread.
  void knows(const std::vector<PlimCore::DeviceRoster::Device>& paired);
  /// Called from the thread of the links' port.
  void happened(const Link& link, PlimLink::LinkEvent event);

 private:
  struct Visitor {
    std::optional<std::string> key;
    bool isIn = false;     ///< its device is paired: whatever it says goes through
    bool hasCode = false;  ///< it asked to be paired with the right one
    std::string hello = {};
    int failures = 0;
    double words = 0, heardAt = 0, pingedAt = 0;
  };

  bool isPaired(const std::optional<std::string>& key);
  void cameIn(const Link& link, const Visitor& visitor);
  void said(const Link& link, Visitor& visitor, const PlimLink::LinkEvent::Control& message);
  void asked(const Link& link, Visitor& visitor, const std::string& payload);
  bool isPatient(Visitor& visitor, size_t size);
  void left(const Visitor& visitor);

  const Services services_;
  Base::Monitor monitor_;
  std::set<std::string> paired_ GUARDED_BY(monitor_);

  // The links' thread alone uses what follows.
  std::map<uint64_t, Visitor> visitors_;  ///< by the numbers of their links
  PlimCore::FewLines gone_{logLine, "more devices that are not paired came and went"};
};

}  // namespace plim_host
