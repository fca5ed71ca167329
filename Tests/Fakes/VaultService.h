#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "Fakes/WebServer.h"
#include "PlimVault/Book/JoinBox.h"
#include "PlimVault/Book/VaultRecords.h"
#include "System/HTTPS/Client.h"

/// A vault server as docs/shared-vault.md describes it. It counts versions, knows members by their signatures, and can
/// open nothing. Any thread may call.
class VaultService : public System::HTTPS::Caller {
 public:
  using Answer = WebServer::Answer;

  Answer answer(const WebServer::Request& request);

  /// The same without a network, for clients in the same process.
  System::HTTPS::Response send(const System::HTTPS::Request& request) const override;
  System::HTTPS::Response download(const System::HTTPS::Request&, const Base::Path&) const override { return {}; }

  /// Sees each answer on its way out and may change it, as a server that cannot be trusted would.
  std::function<void(const WebServer::Request& request, Answer& answer)> meddling;

  /// Every state that the vault had, the latest last.
  std::vector<PlimVault::VaultState> states(const std::string& vault);
  /// As from a backup: what the vault was from then on never happened.
  void restore(const PlimVault::VaultState& state);

 private:
  using States = std::vector<PlimVault::VaultState>;

  Answer honestAnswer(const WebServer::Request& request);

  static bool isMember(const std::string& key, const PlimVault::VaultState& state);

  Answer vaultAnswer(const std::string& vault, const std::string& op, const std::string& body);

  static Answer write(States& states, const std::string& key, const Base::JSON& record);

  Answer joinAnswer(const std::string& id, bool isAnswer, const WebServer::Request& request);

  std::mutex lock_;
  std::map<std::string, States> states_;             // guarded by lock_
  std::map<std::string, PlimVault::JoinBox> boxes_;  // guarded by lock_
};
