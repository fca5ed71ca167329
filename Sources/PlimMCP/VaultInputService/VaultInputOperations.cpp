#include "PlimMCP/VaultInputService/VaultInputOperations.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"

namespace PlimMCP {
namespace {

using Code = VaultInputError::Code;
using Event = VaultInputEvent;
using Operation = VaultInputOperation;

Code codeOf(const std::exception& error) {
  const auto* known = dynamic_cast<const VaultInputError*>(&error);
  return known ? known->code : Code::storageUnavailable;
}

/// What was accepted is what was asked for.
bool isFor(const VaultInputScope& scope, const VaultInputRequest::Change& change) {
  if (const auto* create = change.create()) return create->scope == scope;
  return std::get<VaultInputRequest::Replace>(change.value).name == scope.name;
}

/// The vault tells of this operation and no other.
bool isOf(const VaultInputCommit& commit, const VaultInputRequest::Context& context, const Operation& operation) {
  return operation.accepted && commit.operationID == operation.accepted->operationID &&
         commit.storeID == context.storeID && commit.name == operation.accepted->scope.name && !commit.revision.empty();
}

}  // namespace

VaultInputOperations::VaultInputOperations(const VaultInputJournal& journal, VaultInputEffects& effects,
                                           const Base::Clock& clock)
    : journal_(journal), effects_(effects), clock_(clock) {
  journal_.identity();  // it can be read
  lease_.emplace(journal_.folder());
  // The vault knows what became of writes that the last run left open, until the person changes the item.
  journal_.withBook([&](Book & book) __attribute__((no_thread_safety_analysis)) {
    const std::vector<Event> events = book.events();
    for (const Event& each : events) {
      if (std::holds_alternative<Event::Attempted>(each.fact.value)) receipt(book, each.owner, each.requestID);
    }
  });
}

/// Runs a step on the journal when it, and the vault in use, are those that are meant.
template <class Body>
Base::JSON VaultInputOperations::inContext(const Context& context, Body body) {
  Hold hold(monitor_);
  return journal_.withBook([&](Book & book) __attribute__((no_thread_safety_analysis)) {
    if (book.identity() != context || effects_.currentStoreID() != context.storeID) {
      throw VaultInputError(Code::contextChanged);
    }
    return body(book);
  });
}

void VaultInputOperations::append(Book& book, const std::string& owner, const std::string& requestID,
                                  Event::Fact fact) const {
  book.append({owner, requestID, clock_.now(), std::move(fact)});
}

void VaultInputOperations::append(Book& book, const Approval& approval, Event::Fact fact) const {
  append(book, approval.owner, approval.requestID, std::move(fact));
}

Base::JSON VaultInputOperations::accept(const VaultInputRequest& input, const std::string& owner) {
  const VaultInputRequest::Ask* ask = input.ask();
  if (!ask) throw VaultInputError(Code::badArguments);
  return inContext(ask->context, [&](Book& book) HOLDING(monitor_) {
    if (const auto known = Operation::replay(book.events(), owner, ask->id)) {
      authorize(owner, known);
      if (!known->accepted) throw VaultInputError(Code::requestCancelled);
      if (known->accepted->input != input) throw VaultInputError(Code::requestConflict);
    } else {
      checkRoom(owner);
      start(begin(book, input, *ask, owner));
    }
    return receipt(book, owner, ask->id);
  });
}

VaultInputOperations::Shared VaultInputOperations::begin(Book& book, const VaultInputRequest& input,
                                                         const VaultInputRequest::Ask& ask, const std::string& owner) {
  VaultInputPrepared prepared = effects_.prepare(owner, input);
  if (!isFor(prepared.scope, ask.change)) throw VaultInputError(Code::scopeChanged);
  effects_.authorizeReceipt(owner, &input, &prepared.scope);
  const std::string operationID = Base::ASCII::lower(Base::randomUUID());
  append(book, owner, ask.id, {Event::Accepted{input, operationID, prepared.scope}});
  return std::make_shared<Approval>(Approval{owner, ask.id, operationID, input, std::move(prepared)});
}

/// Nobody answers more questions of one agent at a time.
void VaultInputOperations::checkRoom(const std::string& owner) const {
  const auto own = std::ranges::count_if(approvals_, [&](const auto& each) { return each.second->owner == owner; });
  if (static_cast<size_t>(own) >= CardDesk::mostOfOne) throw VaultInputError(Code::requestConflict);
}

/// A request whose task cannot begin reads as interrupted.
void VaultInputOperations::start(const Shared& approval) {
  approvals_.emplace(approval->operationID, approval);
  try {
    if (approving_.start([this, approval] { approve(approval); })) return;
  } catch (const std::system_error&) {
  }
  approvals_.erase(approval->operationID);
}

/// The owner may read how the request stands.
void VaultInputOperations::authorize(const std::string& owner, const std::optional<Operation>& known) const {
  if (known && known->accepted) {
    effects_.authorizeReceipt(owner, &known->accepted->input, &known->accepted->scope);
  } else {
    effects_.authorizeReceipt(owner, nullptr, nullptr);
  }
}

Base::JSON VaultInputOperations::status(const Context& context, const std::string& requestID,
                                        const std::string& owner) {
  return inContext(context, [&](Book& book) HOLDING(monitor_) {
    const auto known = Operation::replay(book.events(), owner, requestID);
    if (!known) throw VaultInputError(Code::notFound);
    authorize(owner, known);
    return receipt(book, owner, requestID);
  });
}

Base::JSON VaultInputOperations::cancel(const Context& context, const std::string& requestID,
                                        const std::string& owner) {
  Shared dropped;
  Base::JSON receipt = inContext(context, [&](Book& book) HOLDING(monitor_) {
    const auto known = Operation::replay(book.events(), owner, requestID);
    authorize(owner, known);
    const bool isOver = known && (known->confirmed || known->rejection || known->declined || known->expired);
    if (!isOver) {
      if (!known || !known->fenced) append(book, owner, requestID, {Event::Fenced{}});
      if (auto found = approvals_.extract(known && known->accepted ? known->accepted->operationID : "")) {
        dropped = found.mapped();
      }
    }
    return this->receipt(book, owner, requestID);
  });
  if (dropped) withdraw(*dropped);
  return receipt;
}

void VaultInputOperations::endLapsed() {
  std::vector<Shared> all;
  {
    Hold hold(monitor_);
    for (const auto& [id, approval] : approvals_) all.push_back(approval);
  }
  for (const Shared& each : all) {
    try {
      effects_.authorizeReceipt(each->owner, &each->input, &each->prepared.scope);
    } catch (const VaultInputError& error) {
      if (error.code == Code::notAuthorized) effects_.withdraw(each->operationID);
    }
  }
}

void VaultInputOperations::shutdown() {
  std::map<std::string, Shared> dropped;
  {
    Hold hold(monitor_);
    dropped.swap(approvals_);
  }
  for (const auto& [id, approval] : dropped) approval->stop.request_stop();
  for (const auto& [id, approval] : dropped) withdraw(*approval);
  approving_.end();
}

/// Takes the card of a dropped request back and waits for its task.
void VaultInputOperations::withdraw(const Approval& approval) {
  std::stop_source(approval.stop).request_stop();
  effects_.withdraw(approval.operationID);
  Hold hold(monitor_);
  hold.wait([&] { return approval.ended; }, {});
}

/// How the request stands, after a look into the vault when a write of it is open.
Base::JSON VaultInputOperations::receipt(Book& book, const std::string& owner, const std::string& requestID) {
  Operation operation = Operation::replay(book.events(), owner, requestID).value();
  if (operation.isUnsettled()) {
    if (const auto found = evidence(book, operation)) {
      append(book, owner, requestID, {Event::Confirmed{*found}});
      operation.confirmed = found;
    }
  }
  const bool active = operation.accepted && approvals_.contains(operation.accepted->operationID);
  return operation.receipt(book.identity(), active);
}

std::optional<VaultInputCommit> VaultInputOperations::evidence(const Book& book, const Operation& operation) {
  if (!operation.accepted) return std::nullopt;
  try {
    auto found = effects_.evidence(operation.accepted->operationID, operation.accepted->input);
    if (found && isOf(*found, book.identity(), operation)) return found;
  } catch (const std::exception&) {
    // The next receipt looks again.
  }
  return std::nullopt;
}

// From the card to the vault.

/// The life of an accepted request, on a thread of its own. What it learns goes into the journal; when that fails, the
/// receipts tell what the journal holds.
void VaultInputOperations::approve(const Shared& approval) {
  const auto stopping = Base::stoppingWith(approval->stop.get_token());
  const auto isDropped = [&]() HOLDING(monitor_) { return !approvals_.contains(approval->operationID); };
  Hold hold(monitor_);
  if (!isDropped()) {
    const VaultInputDecision decision = hold.away(
        [&] { return effects_.ask(approval->operationID, approval->owner, approval->input, approval->prepared); });
    if (!isDropped()) {
      try {
        journal_.withBook([&](Book& book) { settle(book, *approval, decision); });
      } catch (const std::exception&) {
      }
      approvals_.erase(approval->operationID);
    }
  }
  approval->ended = true;
  hold.changed();
}

void VaultInputOperations::settle(Book& book, const Approval& approval, const VaultInputDecision& decision) {
  const auto known = Operation::replay(book.events(), approval.owner, approval.requestID);
  if (!known || known->terminal()) return;
  if (const std::string* value = decision.typed()) {
    if (value->empty()) return append(book, approval, {Event::Rejected{Code::badValue}});
    append(book, approval, {Event::Approved{}});
    commit(book, approval, *value);
  } else if (const Code* code = std::get_if<Code>(&decision.value)) {
    append(book, approval, {Event::Rejected{*code}});
  } else if (std::holds_alternative<VaultInputDecision::Declined>(decision.value)) {
    append(book, approval, {Event::Declined{}});
  } else {
    append(book, approval, {Event::Expired{}});
  }
}

/// Writes the value. From `attempted` on only the vault can tell what became of it.
void VaultInputOperations::commit(Book& book, const Approval& approval, const std::string& value) {
  bool attempted = false;
  std::optional<VaultInputWrite> outcome;
  try {
    effects_.withCommitAuthority(approval.owner, approval.prepared, [&] {
      if (effects_.currentStoreID() != book.identity().storeID) throw VaultInputError(Code::contextChanged);
      append(book, approval, {Event::Attempted{}});
      attempted = true;
      outcome = effects_.write(approval.operationID, approval.input, approval.prepared, value);
    });
  } catch (const std::exception& error) {
    if (!attempted) append(book, approval, {Event::Rejected{codeOf(error)}});
    return;
  }
  if (!outcome) return append(book, approval, {Event::Rejected{Code::storageUnavailable}});
  if (const Code* code = std::get_if<Code>(&*outcome)) return append(book, approval, {Event::Rejected{*code}});
  const VaultInputCommit& made = std::get<VaultInputCommit>(*outcome);
  const auto known = Operation::replay(book.events(), approval.owner, approval.requestID);
  if (known && isOf(made, book.identity(), *known)) append(book, approval, {Event::Confirmed{made}});
}

}  // namespace PlimMCP
