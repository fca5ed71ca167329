#include "System/Keychain/Keychain.h"

#include <sys/stat.h>

#include <algorithm>
#include <fstream>

#include "Base/Files/NotFlushed.h"
#include "Base/Files/PersonFolders.h"
#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "System/Crypto/Seal.h"
#include "System/Keychain/KeychainKeys.h"

namespace System {
namespace {

constexpr std::string_view mark = "plim keychain 1\n";
constexpr size_t idSize = 16;
constexpr std::string_view ofValue = "value";  // beside a sealed value, so that nothing else passes for one

struct Contents {
  KeychainItems items;
};
BASE_JSON(Contents);
BASE_FIELDS(Contents) { field("items", it.items); }

/// A text that is wiped when it goes.
struct Secret {
  explicit Secret(std::string text) : text(std::move(text)) {}
  Secret(const Secret&) = delete;
  ~Secret() { Base::wipe(text); }
  std::string text;
};

/// Tells one writing of a file from another: no two begin alike, and damage changes the times.
struct Stamp {
  double written = 0, changed = 0;
  std::string start;
  bool operator==(const Stamp&) const = default;
};

std::optional<Stamp> stampOf(const Base::Path& file) {
  struct stat about;
  if (stat(file.c_str(), &about) < 0) return std::nullopt;
  auto seconds = [](const timespec& time) { return double(time.tv_sec) + double(time.tv_nsec) / 1e9; };
  Stamp stamp{seconds(about.st_mtim), seconds(about.st_ctim), std::string(64, '\0')};
  std::ifstream(file, std::ios::binary).read(stamp.start.data(), std::streamsize(stamp.start.size()));
  return stamp;
}

/// The key lies apart, so that a copy of the keychain alone opens nowhere.
std::string keyOf(const std::string& id, const Base::Path& file) {
  try {
    return KeychainKeys::own().key(id);
  } catch (const std::exception& why) {
    throw KeychainProblem("The keychain " + file.string() + " is locked, its key cannot be read: " + why.what(),
                          keychainLocked);
  }
}

[[noreturn]] void damaged(const Base::Path& file, std::string_view how) {
  throw KeychainProblem("The keychain " + file.string() + " cannot be read and is left as it is: " + std::string(how),
                        keychainDamaged);
}

}  // namespace

BASE_FIELDS(KeychainItem) {
  field("service", it.service);
  field("account", it.account);
  field("label", it.label);
  field("about", it.about);
  field("sealed", it.sealed);
  field("made", it.made);
  field("changed", it.changed);
  field("revision", it.revision);
}

struct Keychain::Known {
  std::optional<Stamp> stamp;
  std::string id;  // of the keychain, which names its key; empty when there is no file
  std::shared_ptr<const KeychainItems> items = std::make_shared<KeychainItems>();
};

Base::Path Keychain::standardFile() { return Base::PersonFolders::data() / "plim/keychains/login.plim-keychain"; }

const KeychainItem* Keychain::find(const KeychainItems& items, std::string_view service, std::string_view account) {
  auto found = std::ranges::find_if(
      items, [&](const KeychainItem& each) { return each.account == account && each.service == service; });
  return found == items.end() ? nullptr : &*found;
}

std::shared_ptr<const KeychainItems> Keychain::items() const { return known()->items; }

std::vector<std::string> Keychain::values(const std::vector<const KeychainItem*>& items) const {
  const Secret key(keyOf(known()->id, file_));
  std::vector<std::string> values;
  try {
    for (const KeychainItem* each : items) values.push_back(aesOpen(key.text, each->sealed.bytes, ofValue));
  } catch (const CryptoError& error) {
    damaged(file_, error.what());
  }
  return values;
}

std::shared_ptr<const Keychain::Known> Keychain::known() const {
  Base::Monitor::Hold hold(monitor_);
  auto read = std::make_shared<Known>();
  read->stamp = stampOf(file_);  // before the bytes: a writer in between makes the next call read again
  if (known_ && read->stamp == known_->stamp) return known_;
  // What somebody put away for a moment is no empty one: a new one in its place would go when it comes back.
  if (!read->stamp && known_ && known_->stamp) damaged(file_, "it is gone; put it back, or start plim anew without it");
  std::optional<std::string> bytes;
  try {
    bytes = Base::readFile(file_);
  } catch (const Base::FileError& error) {
    damaged(file_, error.what());
  }
  if (bytes) {
    const size_t header = mark.size() + idSize;
    if (!bytes->starts_with(mark) || bytes->size() < header) damaged(file_, "it is no keychain");
    read->id = bytes->substr(mark.size(), idSize);
    const Secret key(keyOf(read->id, file_));
    try {
      const std::string plain =
          aesOpen(key.text, std::string_view(*bytes).substr(header), std::string_view(*bytes).substr(0, header));
      read->items = std::make_shared<KeychainItems>(Base::fromJSON<Contents>(Base::JSON::parse(plain)).items);
    } catch (const CryptoError& error) {
      damaged(file_, error.what());
    } catch (const Base::JSONError& error) {
      damaged(file_, error.what());
    }
  }
  return known_ = read;
}

void Keychain::change(const std::function<void(Draft&)>& work) const {
  try {
    Base::makeFolders(standardFile().parent_path(), 0700);
    Base::Path lock = file_;
    lock += ".lock";
    const Base::FileLock held(lock);
    const std::shared_ptr<const Known> before = known();
    const bool isNew = before->id.empty();
    const std::string id = isNew ? Base::randomBytes(idSize) : before->id;
    const Secret key(isNew ? Base::randomBytes(KeychainKeys::keySize) : keyOf(id, file_));
    Draft draft(*before->items, key.text);
    work(draft);
    if (!draft.changed_) return;
    if (isNew) KeychainKeys::own().add(id, key.text);
    write(id, std::move(draft.items_), key.text);
  } catch (const Base::FileError& error) {
    throw KeychainProblem(error.what(), keychainUnwritten);
  }
}

void Keychain::make() const {
  change([&](Draft& draft) { draft.changed_ = known()->id.empty(); });
}

void Keychain::write(const std::string& id, KeychainItems items, std::string_view key) const {
  Contents contents{std::move(items)};
  const std::string header = std::string(mark) + id;
  try {
    Base::writeFile(file_, header + aesSeal(key, Base::toJSON(contents).encoded(), header));
  } catch (const Base::NotFlushed&) {
    // It is changed all the same, and whoever is told otherwise would put the value elsewhere.
  }
  Base::Monitor::Hold hold(monitor_);
  known_ =
      std::make_shared<Known>(Known{stampOf(file_), id, std::make_shared<KeychainItems>(std::move(contents.items))});
}

void Keychain::Draft::put(KeychainItem item, std::string_view value) {
  item.sealed = {aesSeal(key_, value, ofValue)};
  put(std::move(item));
}

void Keychain::Draft::put(KeychainItem item) {
  item.changed = Base::Date::now();
  item.revision = Base::randomUUID();
  changed_ = true;
  auto found = std::ranges::find_if(
      items_, [&](const KeychainItem& each) { return each.account == item.account && each.service == item.service; });
  if (found != items_.end()) {
    item.made = found->made;
    *found = std::move(item);
  } else {
    if (item.made == Base::Date()) item.made = item.changed;
    items_.push_back(std::move(item));
  }
}

void Keychain::Draft::remove(std::string_view service, std::string_view account) {
  changed_ |= std::erase_if(items_, [&](const KeychainItem& each) {
                return each.account == account && each.service == service;
              }) != 0;
}

}  // namespace System
