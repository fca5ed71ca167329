#include <functional>
#include <iostream>
#include <map>

#include "Base/Text/Text.h"
#include "PlimHost/Service/ServicesFile.h"
#include "PlimHost/Vault/E2EVault.h"
#include "PlimVault/Shared/E2EStore.h"
#include "System/HTTPS/Client.h"
#include "System/Keychain/Keychain.h"

/// One step in the shared vault, as the machine whose home folder this is.

using PlimVault::E2EStore;
using PlimVault::JoinCode;
using PlimVault::RecoveryCode;

namespace {

std::string line(const std::vector<std::string>& words) { return Base::joined(words, " ") + "\n"; }

std::string values(E2EStore& vault) {
  std::string lines;
  for (const auto& [name, value] : vault.allValues()) lines += name + "=" + value + "\n";
  return lines;
}

std::string seats(E2EStore& vault) {
  std::string lines;
  for (const E2EStore::Seat& each : vault.seats()) lines += each.name + "\n";
  return lines;
}

void removeDevice(E2EStore& vault, const std::string& name) {
  for (const E2EStore::Seat& each : vault.seats()) {
    if (each.name == name) vault.remove(each.key);
  }
}

/// Each command with its argument.
const std::map<std::string, std::function<std::string(E2EStore&, const std::string&)>> commands = {
    {"keep",  // NAME=VALUE
     [](E2EStore& vault, const std::string& text) {
       const size_t equals = text.find('=');
       vault.keep(text.substr(equals + 1), PlimCore::KeptSecret::value(text.substr(0, equals)).item);
       return "";
     }},
    {"values", [](E2EStore& vault, const std::string&) { return values(vault); }},
    {"seats", [](E2EStore& vault, const std::string&) { return seats(vault); }},
    {"ask", [](E2EStore& vault, const std::string&) { return line(vault.askToJoin().words()); }},
    {"add",
     [](E2EStore& vault, const std::string& words) {
       const JoinCode code = JoinCode::fromWords(words);
       vault.add(vault.joinAsked(code), code);
       return "";
     }},
    {"joined",
     [](E2EStore& vault, const std::string& words) {
       return vault.joined(JoinCode::fromWords(words)).value_or("not yet") + "\n";
     }},
    {"remove", [](E2EStore& vault, const std::string& name) { return removeDevice(vault, name), ""; }},
    {"leave", [](E2EStore& vault, const std::string&) { return vault.leave(), ""; }},
    {"code", [](E2EStore& vault, const std::string&) { return line(vault.codeToShow().value().words()); }},
    {"written", [](E2EStore& vault, const std::string&) { return vault.codeWritten(), ""; }},
    {"recover",
     [](E2EStore& vault, const std::string& words) { return vault.recover(RecoveryCode::fromWords(words)), ""; }},
};

}  // namespace

int main(int count, char** arguments) {
  const auto command = count > 2 ? commands.find(arguments[2]) : commands.end();
  if (command == commands.end()) {
    std::cerr << "usage: vault-member DEVICE COMMAND [ARGUMENT]\ncommands:";
    for (const auto& [name, run] : commands) std::cerr << " " << name;
    std::cerr << "\n";
    return 2;
  }
  try {
    const plim_host::ServicesFile::Outside outside = plim_host::ServicesFile::load();
    const System::HTTPS::Client web(outside.authorities);
    const auto keychain = std::make_shared<const System::Keychain>(System::Keychain::standardFile());
    const auto vault = plim_host::E2EVault{outside.settings, web, keychain, arguments[1]}.store();
    std::cout << command->second(*vault, count > 3 ? arguments[3] : "");
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
