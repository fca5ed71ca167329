#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/Tabs/Tabs.h"
#include "PlimCore/Shared/Passkey.h"

namespace PlimBrowserEngine {

/// Passkeys in tabs: one of the vault's goes into a tab for a single sign-in, and a new one that a page makes is handed
/// out and does not stay. Any thread.
class TabPasskeys {
 public:
  struct Services {
    const PlimCore::BrowserPolicy& policy;
    /// Keeps what a page has made, with its private key in PKCS#8; false when it was not kept. It may wait long.
    std::function<bool(const PlimCore::Passkey&, const std::string& pkcs8)> keep;
    std::function<void(const std::string&)> log;
  };

  TabPasskeys(Tabs& tabs, Services services) : tabs_(tabs), services_(std::move(services)) {}

  /// The tab has it until a page has signed in with it, or some minutes. Throws when it did not go in.
  void lend(const PlimCore::Passkey& passkey, const std::string& pkcs8, const std::string& tab);
  void event(const Connection::Event& event);

 private:
  /// What signs in the tab in place of the machine's own keys; made when there is none.
  std::string authenticator(const std::string& tab);
  /// Ends the loan with that number, or any when none is given.
  void takeBack(const std::string& credential, const std::string& tab, const std::string& why,
                std::optional<int64_t> loan = {});
  void takeBackAfter(const std::string& credential, const std::string& tab, double seconds, int64_t loan);
  void remove(const std::string& credential, const Tab& tab, const std::string& why);
  void made(const Base::JSON& credential, const Tab& tab);

  Tabs& tabs_;
  const Services services_;
  Base::Monitor making_;
  std::atomic<int64_t> loans_ = 0;
  Base::Tasks work_{"plim.passkeys"};  // ends first
};

}  // namespace PlimBrowserEngine
