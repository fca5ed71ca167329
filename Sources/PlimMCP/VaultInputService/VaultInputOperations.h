#pragma once

#include <map>
#include <memory>
#include <string>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimMCP/VaultInputService/VaultInputEffects.h"
#include "PlimMCP/VaultInputService/VaultInputOperation.h"

namespace PlimMCP {

/// Requests for secrets, from the agent's question to the kept value. Every step is in the journal before it has
/// effects, so that whenever the host ends, the next run tells where each request stands. Answers are receipts. Any
/// thread may call; all throw VaultInputError and DurableJournalError.
class VaultInputOperations {
 public:
  using Context = VaultInputRequest::Context;

  /// All outlive it. Throws when the journal cannot be used, or another process works on it.
  VaultInputOperations(const VaultInputJournal& journal, VaultInputEffects& effects, const Base::Clock& clock);
  ~VaultInputOperations() { shutdown(); }

  /// Puts a new request before the person and returns at once. The same request again only tells how it stands.
  Base::JSON accept(const VaultInputRequest& input, const std::string& owner);
  Base::JSON status(const Context& context, const std::string& requestID, const std::string& owner);
  /// Takes a request back, also before it is made. What is kept by then stays.
  Base::JSON cancel(const Context& context, const std::string& requestID, const std::string& owner);
  /// Takes back the questions of those whose key is no more: what the person typed would be kept nowhere.
  void endLapsed();
  /// Drops all questions to the person.
  void shutdown();

 private:
  using Book = VaultInputJournal::Book;
  using Hold = Base::Monitor::Hold;
  /// An accepted request whose answer still counts.
  struct Approval {
    std::string owner, requestID, operationID;
    VaultInputRequest input;
    VaultInputPrepared prepared;
    std::stop_source stop = {};
    bool ended = false;  ///< guarded by monitor_
  };
  using Shared = std::shared_ptr<Approval>;

  template <class Body>
  Base::JSON inContext(const Context& context, Body body);
  Shared begin(Book& book, const VaultInputRequest& input, const VaultInputRequest::Ask& ask, const std::string& owner);
  void checkRoom(const std::string& owner) const HOLDING(monitor_);
  void start(const Shared& approval) HOLDING(monitor_);
  void authorize(const std::string& owner, const std::optional<VaultInputOperation>& known) const;
  void append(Book& book, const std::string& owner, const std::string& requestID, VaultInputEvent::Fact fact) const;
  void append(Book& book, const Approval& approval, VaultInputEvent::Fact fact) const;
  Base::JSON receipt(Book& book, const std::string& owner, const std::string& requestID) HOLDING(monitor_);
  std::optional<VaultInputCommit> evidence(const Book& book, const VaultInputOperation& operation);

  void approve(const Shared& approval);
  void settle(Book& book, const Approval& approval, const VaultInputDecision& decision);
  void commit(Book& book, const Approval& approval, const std::string& value);
  void withdraw(const Approval& approval);

  const VaultInputJournal& journal_;
  VaultInputEffects& effects_;
  const Base::Clock& clock_;
  Base::Monitor monitor_;                                         // also held while the journal is open
  std::map<std::string, Shared> approvals_ GUARDED_BY(monitor_);  // by operation id
  std::optional<DurableJournalLease> lease_ GUARDED_BY(monitor_);
  Base::Tasks approving_{"vault input"};  // ends first
};

}  // namespace PlimMCP
