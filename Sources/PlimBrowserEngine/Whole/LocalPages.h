#pragma once

#include <functional>
#include <string>

#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// Files of this machine as pages. A page gets the files of its folder and nothing else: no frames, no network, and no
/// way to read what it shows, since it may come from anywhere. Any thread.
class LocalPages {
 public:
  /// The bytes of a file that agents may see; throws what the agent reads.
  using Read = std::function<std::string(const std::string& path)>;

  LocalPages(Tabs& tabs, Read read) : tabs_(tabs), read_(std::move(read)) {
    tabs_.openFilesWith([this](const std::string& path, const std::string& tab) { open(path, tab); });
  }

  void open(const std::string& path, const std::string& tab);
  void event(const Connection::Event& event);

 private:
  void refuse(const std::string& session, const std::string& request, std::string_view why);
  void pass(const std::string& session, const std::string& request);
  void answer(const std::string& session, const std::string& request, const std::string& address);

  Tabs& tabs_;
  const Read read_;
  Base::Tasks work_{"plim.files"};  // ends first
};

}  // namespace PlimBrowserEngine
