#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "Fakes/PlainFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"

namespace PlimMCP {

/// An approval queue as the test wants it. The functions are set before it is used.
class FakeQueue : public ApprovalQueue {
 public:
  std::optional<QueuedPost> post(const QueuedAsk& ask, const std::optional<PlimCore::AgentSession>&,
                                 bool reuse) override {
    note("post " + ask.what + (reuse ? " reuse" : ""));
    {
      std::lock_guard hold(lock_);
      asks_.push_back(ask);
    }
    return onPost();
  }
  QueuedVerdict verdict(const QueuedTicket& ticket) override { return onVerdict(ticket); }
  void withdraw(const QueuedTicket& ticket, const std::string& why, bool returned) override {
    note("withdraw " + ticket.name() + " " + why + (returned ? " returned" : ""));
  }
  std::optional<PersonTicket> notify(const std::string& text, const std::string&) override {
    note("notify " + text);
    return PersonTicket{"notice", 1};
  }
  std::optional<PersonTicket> choose(const std::string& text, const std::string&,
                                     const std::vector<PersonOption>& options) override {
    note("choose " + text + " " + std::to_string(options.size()));
    return PersonTicket{"choice", 1};
  }
  PersonReading reading(const PersonTicket&) override { return onReading(); }
  void finish(const PersonTicket& ticket, const std::string&) override { note("finish " + ticket.conv); }

  std::function<std::optional<QueuedPost>()> onPost = [] { return QueuedPost::asked(QueuedTicket::network("c", 1)); };
  std::function<QueuedVerdict(const QueuedTicket&)> onVerdict = [](const auto&) { return QueuedVerdict::waiting; };
  std::function<PersonReading()> onReading = [] { return PersonReading::waiting(); };

  std::vector<std::string> calls() const {
    std::lock_guard hold(lock_);
    return calls_;
  }
  std::vector<QueuedAsk> asks() const {
    std::lock_guard hold(lock_);
    return asks_;
  }
  /// Some call began like that.
  bool was(const std::string& start) const {
    std::vector<std::string> all = calls();
    return std::any_of(all.begin(), all.end(), [&](const std::string& call) { return call.starts_with(start); });
  }

 private:
  void note(std::string call) {
    std::lock_guard hold(lock_);
    calls_.push_back(std::move(call));
  }

  mutable std::mutex lock_;
  std::vector<std::string> calls_;  // guarded by lock_
  std::vector<QueuedAsk> asks_;     // guarded by lock_
};

/// A confirmer with the person's devices around it.
class Person {
 public:
  explicit Person(ApprovalQueue* queue = nullptr, int64_t first = PlimCore::PersonCardID::confirmBase)
      : desk({.clock = clock,
              .show =
                  [this](const DeskCard& shown) {
                    const PhoneCard& card = std::get<PhoneCard>(shown);
                    std::lock_guard hold(lock_);
                    cards_.emplace(card.id, card);
                    shown_.push_back(card);
                  },
              .gone =
                  [this](int64_t id) {
                    std::lock_guard hold(lock_);
                    cards_.erase(id);
                  },
              .isSeen = [this] { return hasDevice.load(); },
              .firstConfirm = first}),
        confirmer({.policy = policy,
                   .clock = clock,
                   .filter = filter,
                   .yeses = yeses,
                   .desk = desk,
                   .remember = [this](const std::string& command, const auto&) { note("remember " + command); },
                   .log = [this](const std::string& line) { note(line); },
                   .cards = &history,
                   .standing = [this] { return standing.load(); },
                   .vaultOpen = [this] { return vaultOpen.load(); },
                   .queue = queue}) {}

  /// The cards that are open now, by their numbers.
  std::map<int64_t, PhoneCard> cards() const {
    std::lock_guard hold(lock_);
    return cards_;
  }
  size_t shownCards() const {
    std::lock_guard hold(lock_);
    return shown_.size();
  }
  /// Waits until a card is open, and gives the newest.
  PhoneCard card() const {
    EXPECT_TRUE(eventually([&] { return !cards().empty(); }));
    return cards().rbegin()->second;
  }
  bool isQuiet() const { return cards().empty(); }
  std::vector<std::string> notes() const {
    std::lock_guard hold(lock_);
    return notes_;
  }
  bool noted(const std::string& part) const {
    for (const std::string& each : notes()) {
      if (each.find(part) != std::string::npos) return true;
    }
    return false;
  }
  /// How the last card ended.
  PlimCore::CardAnswer last() const {
    std::vector<PlimCore::CardAnswer> all = history.all();
    return all.empty() ? PlimCore::CardAnswer() : all.front();
  }

  FakeClock clock;
  PlimCore::Policy policy;
  PlainFilter filter{std::map<std::string, std::string>{{"hunter2", "{{secret:1}}"}}};
  PlimCore::CardAnswers history{100, clock};
  std::atomic<PlimCore::AutoApproval> standing = PlimCore::AutoApproval::off;
  std::atomic<bool> vaultOpen = true;
  std::atomic<bool> hasDevice = true;
  PlimCore::YesBook yeses{clock, policy, [this](const std::string& line) { note(line); }};

 private:
  void note(std::string line) {
    std::lock_guard hold(lock_);
    notes_.push_back(std::move(line));
  }

  mutable std::mutex lock_;
  std::map<int64_t, PhoneCard> cards_;  // guarded by lock_, as all below
  std::vector<PhoneCard> shown_;
  std::vector<std::string> notes_;

 public:
  CardDesk desk;
  PhoneConfirmer confirmer;  // ends first
};

}  // namespace PlimMCP
