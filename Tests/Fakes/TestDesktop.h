#pragma once

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Input/Input.h"
#include "Fakes/PlainFilter.h"
#include "Fakes/TestApp.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Session/Activity.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Input/KeyboardOwner.h"
#include "PlimHost/Reader/AXReader.h"

/// The test desktop with a reader of its applications.
struct TestDesktop : testing::Test {
  PlimCore::Activity activity;
  std::unique_ptr<Desktop::Windows> windows = Desktop::makeWindows();
  std::unique_ptr<Desktop::Accessibility> accessibility = Desktop::makeAccessibility(5, *windows);
  bool isLocked = false;
  std::unique_ptr<Desktop::Apps> apps = Desktop::makeApps(*windows, [this] { return isLocked; });
  std::unique_ptr<Desktop::Input> input = Desktop::makeInput();
  plim_host::KeyboardOwner owner{*windows, *apps, *input, activity};
  PlainFilter filter{{{"hunter2", "{{secret:1}}"}}};
  PlimCore::Policy policy;
  std::vector<std::string> log;
  plim_host::AXReader reader{
      {policy, *accessibility, *windows, *apps, filter, [this](const std::string& line) { log.push_back(line); }}};

  void SetUp() override { ASSERT_TRUE(accessibility->trusted()); }

  /// Of the window that has the keyboard; empty when none has it, as for a moment after the manager calls one active.
  std::string activeTitle();

  /// Brings the application to the front, and waits until its window can be read.
  void bringToFront(TestApp& app);

  PlimCore::AXSnapshot read(TestApp& app) { return reader.read({.window = app.window().number}); }
  /// For reading again and again until something shows: windows come up before their programs tell what is in them.
  PlimCore::AXSnapshot readIfPossible(const plim_host::AXReader::Scope& scope);

  /// The id of an element in a snapshot; waits for it to show. Any label when it is empty.
  std::string id(TestApp& app, std::string_view role, std::string_view label = "");
  static const PlimCore::AXNode* find(const PlimCore::AXNode& node, std::string_view role, std::string_view label);
  /// What an element holds now.
  std::string value(const std::string& id);

  /// As an agent reads it.
  std::string outline(const PlimCore::AXSnapshot& snapshot);

  static void keys(std::vector<std::string> combos);
  /// With the pointer, as a person does.
  void clickAt(Desktop::Point point);
};

/// What an act says when it fails; empty when it does not.
template <class Act>
std::string failure(Act act) {
  try {
    act();
    return "";
  } catch (const PlimCore::AgentError& error) {
    return error.what();
  }
}
