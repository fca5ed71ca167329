#pragma once

#include <functional>
#include <string>
#include <vector>

#include "PlimMCP/Approval/PersonDesk.h"

/// The person at their phone, who answers every card alike.
struct FakeDesk : PlimMCP::PersonDesk {
  PlimMCP::Picked pick(const Pick& pick) override {
    picks.push_back(pick);
    last = pick.buttons;
    return answer.picked;
  }
  Answer ask(const Question& question) override {
    asked.push_back(question);
    last = question.buttons;
    if (meanwhile) meanwhile();
    return answer;
  }
  void grant(const std::vector<PlimCore::Action>& actions, const PlimCore::Actor&) override { granted = actions; }

  /// Of the last card, in English.
  std::vector<std::string> buttons() const {
    std::vector<std::string> texts;
    for (const auto& each : last) texts.push_back(say(each, PlimWords::Lang::en));
    return texts;
  }

  std::function<void()> meanwhile;  ///< what happens while the person types
  Answer answer{PlimMCP::Picked::stillAsking()};
  std::vector<Pick> picks;
  std::vector<Question> asked;
  std::vector<PlimCore::Action> granted;
  std::vector<PlimWords::Phrase> last;
};
