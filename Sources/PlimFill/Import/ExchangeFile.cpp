#include "PlimFill/Import/ExchangeFile.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"

namespace PlimFill {
namespace {

using Base::JSON;
using PlimCore::OneTimeSecret;

/// Elements of a list; none when it is something else.
const JSON::Array& listAt(const JSON& value, std::string_view key) {
  static const JSON::Array none;
  const JSON* list = value[key];
  return list && list->array() ? *list->array() : none;
}

std::string textAt(const JSON& value, std::string_view key) { return value.textAt(key).value_or(""); }

/// In the exchange format a text is a field with its value, and was plain in its drafts.
std::string fieldAt(const JSON& value, std::string_view key) {
  const JSON* field = value[key];
  return field && field->object() ? textAt(*field, "value") : textAt(value, key);
}

std::string bytesAt(const JSON& value, std::string_view key) {
  return Base::fromBase64URL(textAt(value, key)).value_or("");
}

/// The private key, if it is of the one kind that can be kept.
std::optional<std::string> rawKey(const std::string& pkcs8) {
  try {
    return PlimVault::CryptoPasskeyKeys().raw(pkcs8);
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

ExchangedItem::Code codeOf(const OneTimeSecret& secret, const std::string& account, const std::string& issuer) {
  return {secret.key(), secret.algorithm(), secret.digits(), secret.period(), account, issuer};
}

/// "name: value" for each field that the person made.
std::string linesOf(const JSON::Array& fields, std::string_view name) {
  std::vector<std::string> lines;
  for (const JSON& each : fields) {
    const JSON* value = each["value"];
    const std::string text = value && value->object() ? textAt(*value, "value") : textAt(each, "value");
    if (!text.empty()) lines.push_back(textAt(each, name) + ": " + text);
  }
  return Base::joined(lines, "\n");
}

/// One credential in the exchange format.
void take(const JSON& credential, ExchangedItem& into) {
  const std::string type = textAt(credential, "type");
  if (type == "basic-auth") {
    into.logins.push_back({fieldAt(credential, "username"), fieldAt(credential, "password")});
    for (const JSON& each : listAt(credential, "urls")) {
      if (each.string()) into.sites.push_back(*each.string());
    }
  } else if (type == "totp") {
    const std::string algorithm = textAt(credential, "algorithm");
    into.codes.push_back({PlimCore::Base32::decode(textAt(credential, "secret")).value_or(""),
                          algorithm == "sha256"   ? OneTimeSecret::Algorithm::sha256
                          : algorithm == "sha512" ? OneTimeSecret::Algorithm::sha512
                                                  : OneTimeSecret::Algorithm::sha1,
                          credential.wholeAt("digits").value_or(6), credential.wholeAt("period").value_or(30),
                          textAt(credential, "username"), textAt(credential, "issuer")});
  } else if (type == "note") {
    into.notes.push_back(fieldAt(credential, "content"));
  } else if (type == "custom-fields") {
    into.notes.push_back(linesOf(listAt(credential, "fields"), "label"));
  } else if (type == "passkey") {
    into.passkeys.push_back({{textAt(credential, "rpId"),
                              textAt(credential, "username"),
                              {bytesAt(credential, "credentialId")},
                              {bytesAt(credential, "userHandle")}},
                             rawKey(bytesAt(credential, "key"))});
  } else {
    into.others.push_back(type);
  }
}

ExchangedItem standardItem(const JSON& item) {
  ExchangedItem made{.title = textAt(item, "title")};
  if (const JSON* scope = item["scope"]) {
    for (const JSON& each : listAt(*scope, "urls")) {
      if (each.string()) made.sites.push_back(*each.string());
    }
  }
  for (const JSON& each : listAt(item, "credentials")) take(each, made);
  return made;
}

/// A UUID, or "b64." and the bytes.
std::string bitwardenID(std::string text) {
  if (text.starts_with("b64.")) return Base::fromBase64URL(text.substr(4)).value_or("");
  std::erase(text, '-');
  return Base::fromHex(text).value_or("");
}

ExchangedItem bitwardenItem(const JSON& item) {
  static constexpr const char* kinds[] = {"", "login", "note", "card", "identity", "ssh-key"};
  const int64_t kind = std::clamp<int64_t>(item.wholeAt("type").value_or(0), 0, std::size(kinds) - 1);
  ExchangedItem made{.title = textAt(item, "name")};
  if (kind > 2) {
    made.others.emplace_back(kinds[kind]);
    return made;
  }
  made.notes.push_back(textAt(item, "notes"));
  if (std::string fields = linesOf(listAt(item, "fields"), "name"); !fields.empty()) {
    made.notes.push_back(std::move(fields));
  }
  if (constexpr const char* history = "passwordHistory"; !listAt(item, history).empty()) made.fields = {history};
  const JSON* login = item["login"];
  if (!login || !login->object()) return made;
  const std::string account = textAt(*login, "username");
  made.logins.push_back({account, textAt(*login, "password")});
  for (const JSON& each : listAt(*login, "uris")) made.sites.push_back(textAt(each, "uri"));
  if (const std::string totp = textAt(*login, "totp"); !totp.empty()) {
    const std::optional<OneTimeSecret> secret = OneTimeSecret::of(std::string_view(totp));
    made.codes.push_back(secret ? codeOf(*secret, account, "") : ExchangedItem::Code{});
  }
  for (const JSON& each : listAt(*login, "fido2Credentials")) {
    made.passkeys.push_back({{textAt(each, "rpId"),
                              textAt(each, "userName"),
                              {bitwardenID(textAt(each, "credentialId"))},
                              {bytesAt(each, "userHandle")}},
                             rawKey(bytesAt(each, "keyValue"))});
  }
  return made;
}

}  // namespace

std::optional<ExchangeFile> ExchangeFile::read(std::string_view bytes) {
  JSON file;
  try {
    file = JSON::parse(bytes);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
  ExchangeFile made;
  if (file["accounts"]) {
    made.from = textAt(file, "exporterDisplayName");
    for (const JSON& account : listAt(file, "accounts")) {
      for (const JSON& each : listAt(account, "items")) made.items.push_back(standardItem(each));
    }
    return made;
  }
  if (!file["items"] || file["encrypted"] == nullptr || *file["encrypted"] != JSON(false)) return std::nullopt;
  made.from = "Bitwarden";
  for (const JSON& each : listAt(file, "items")) made.items.push_back(bitwardenItem(each));
  return made;
}

}  // namespace PlimFill
