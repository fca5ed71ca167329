#include "System/Owner/OwnerCheck.h"

#include <pwd.h>
#include <security/pam_appl.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "System/Library.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

namespace System {
namespace {

constexpr const char* service = "plim";  // without rules of that name the machine's standard ones count

struct PAM {
  const Library library{"libpam.so.0"};
  decltype(pam_start)* const start = library.get<decltype(pam_start)>("pam_start");
  decltype(pam_start_confdir)* const startWith = library.get<decltype(pam_start_confdir)>("pam_start_confdir");
  decltype(pam_authenticate)* const authenticate = library.get<decltype(pam_authenticate)>("pam_authenticate");
  decltype(pam_end)* const end = library.get<decltype(pam_end)>("pam_end");
  decltype(pam_strerror)* const text = library.get<decltype(pam_strerror)>("pam_strerror");
};

struct PasswordTalk {
  const OwnerCheck::Password& password;
  bool asked = false, cancelled = false;

  std::optional<std::string> answer() {
    if (cancelled) return std::nullopt;
    asked = true;
    std::optional<std::string> given = password();
    cancelled = !given || Base::currentStop().stop_requested();
    return cancelled ? std::nullopt : given;
  }
};

/// PAM frees what it gets with free().
int converse(int count, const pam_message** messages, pam_response** responses, void* data) {
  auto& talk = *static_cast<PasswordTalk*>(data);
  auto* answers = static_cast<pam_response*>(std::calloc(static_cast<size_t>(count), sizeof(pam_response)));
  if (!answers) return PAM_BUF_ERR;
  *responses = answers;
  for (int at = 0; at < count; at++) {
    const int style = messages[at]->msg_style;
    if (style != PAM_PROMPT_ECHO_OFF && style != PAM_PROMPT_ECHO_ON) continue;
    std::string given = talk.answer().value_or("");
    answers[at].resp = strdup(given.c_str());
    Base::wipe(given);
  }
  if (!talk.cancelled) return PAM_SUCCESS;
  // An empty password would be a wrong one, after which the next question has to wait.
  for (int at = 0; at < count; at++) std::free(answers[at].resp);
  std::free(answers);
  *responses = nullptr;
  return PAM_CONV_ERR;
}

/// Only this machine's own accounts are known to `passwd`, and a user may ask for theirs alone.
bool lacksPassword(const Base::Path& passwd) {
  try {
    const Finished told = run(passwd, {"--status"}, {.seconds = 5});
    const std::vector<std::string_view> words = Base::split(told.output, ' ');
    return told.exit.good() && words.size() > 1 && (words[1] == "NP" || words[1] == "L");
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

bool OwnerCheck::keeps(const std::string& password) const {
  const passwd* user = getpwuid(getuid());
  if (!user || password.empty()) return false;
  try {
    // The program by which PAM itself, in whichever program it runs, compares a user's own password.
    const Base::Path checker = (rules_.empty() ? Base::Path("/usr/sbin") : rules_) / "unix_chkpwd";
    return run(checker, {user->pw_name, "nonull"}, {.input = password + '\0', .seconds = 10}).exit.good();
  } catch (const ProcessError&) {
    return false;
  }
}

OwnerCheck::Outcome OwnerCheck::ask(const Password& password) const {
  if (isInAgentShell(getpid())) return Outcome::refused;
  const PAM pam;
  const passwd* user = getpwuid(getuid());
  if (!user) throw std::runtime_error("nobody can be asked here: this user has no account");
  PasswordTalk talk{password};
  const pam_conv conversation{converse, &talk};
  pam_handle_t* handle = nullptr;
  int status = rules_.empty() ? pam.start(service, user->pw_name, &conversation, &handle)
                              : pam.startWith(service, user->pw_name, &conversation, rules_.c_str(), &handle);
  if (status == PAM_SUCCESS) status = pam.authenticate(handle, PAM_DISALLOW_NULL_AUTHTOK);
  const std::string why = pam.text(handle, status);
  if (handle) pam.end(handle, status);
  if (talk.cancelled || Base::currentStop().stop_requested()) return Outcome::cancelled;
  if (status == PAM_SUCCESS) return Outcome::confirmed;
  if (status == PAM_AUTH_ERR || status == PAM_MAXTRIES || status == PAM_PERM_DENIED) {
    const Base::Path passwd = rules_.empty() ? Base::Path("/usr/bin/passwd") : rules_ / "passwd";
    return talk.asked && lacksPassword(passwd) ? Outcome::noPassword : Outcome::refused;
  }
  throw std::runtime_error(why);
}

}  // namespace System
