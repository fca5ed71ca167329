#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Monitor.h"

namespace plim_host {

/// A list of records that outlives the host: it is read once and written whole after each change. A file that holds
/// something else is set aside. One that could not be read, or that another program changed meanwhile, is read again
/// before it is written: what it holds beside the host's own list stays in it, and shows from the next start on. Where
/// another record there has the id of one of the host's, it gets a free one: agents know the host's.
template <class T>
class ListFile {
 public:
  using Log = std::function<void(const std::string&)>;

  ListFile(Base::Path path, Log log) : file_(std::move(path)), log_(std::move(log)) {}

  std::vector<T> load() const {
    Base::Monitor::Hold hold(seen_->monitor);
    try {
      seen_->mark = Base::markOf(file_.path());
      std::vector<T> list = file_.loadAnew(log_, "list");
      seen_->isRead = true;
      takeNoted(list);
      return list;
    } catch (const Base::FileError& error) {
      log_(std::string(error.what()) + " It is read again before anything is kept there.");
      return {};
    }
  }

  /// The highest number of an id such as "n12" in the file, also of entries that this build cannot read: a new record
  /// must get none of theirs. While the file cannot be read it is a number by chance, beyond those of any list.
  int64_t lastNumber() const {
    constexpr int64_t beyond = 1'000'000;
    int64_t last = 0;
    try {
      const Base::JSON all = Base::JSON::parse(Base::readFile(file_.path()).value_or("[]"));
      for (const Base::JSON& each : all.array() ? *all.array() : Base::JSON::Array()) {
        const std::string id = each.textAt("id").value_or("");
        if (!id.empty()) last = std::max(last, Base::wholeNumber(std::string_view(id).substr(1)).value_or(0));
      }
    } catch (const Base::JSONError&) {  // it is set aside
    } catch (const Base::FileError&) {
      last = beyond + static_cast<int64_t>(Base::randomNumber() % (8 * beyond));
    }
    return last;
  }

  /// Returns when the list is kept, so that whoever is answered afterwards can rely on it. Throws when it cannot be
  /// written: the old one stays, and the log tells.
  void keep(std::vector<T> list) const {
    Base::Monitor::Hold hold(seen_->monitor);
    try {
      join(list);
      write(list);
      seen_->mark = Base::markOf(file_.path());
      for (const T& each : list) seen_->noted.erase(idOf(each));
      if (seen_->noted.empty()) Base::removeFile(beside());
    } catch (const std::exception& error) {
      log_(file_.name() + ": not kept: " + error.what());
      throw;
    }
  }
  /// The same for a list of which nobody is told. One that cannot be written stays as it is until the next save.
  void save(const std::vector<T>& list) const {
    try {
      keep(list);
    } catch (const std::exception&) {
      // The log has it.
    }
  }

  /// Keeps a new record of the list beside it, in a file of a line each, until the list is written the next time: for
  /// one that has to outlive a host that ends before.
  void note(const T& record) const {
    Base::Monitor::Hold hold(seen_->monitor);
    try {
      Base::appendLine(beside(), Base::toJSON(record).encoded());
      seen_->noted.insert(idOf(record));
    } catch (const Base::FileError& error) {
      log_(error.what());
    }
  }

  std::string name() const { return file_.name(); }

 private:
  struct Seen {
    Base::Monitor monitor;
    bool isRead GUARDED_BY(monitor) = false;
    std::optional<Base::FileMark> mark GUARDED_BY(monitor);  // as the host read or left it
    std::vector<T> others GUARDED_BY(monitor);               // that came from elsewhere
    std::set<std::string> noted GUARDED_BY(monitor);         // beside the list, and perhaps not in it
  };

  Base::Path beside() const { return file_.path().string() + ".new-lines"; }
  /// Adds what a host noted that ended before it wrote its list.
  void takeNoted(std::vector<T>& list) const HOLDING(seen_->monitor) {
    std::set<std::string> ids;
    for (const T& each : list) ids.insert(idOf(each));
    const std::string lines = Base::readFile(beside()).value_or("");
    for (std::string_view line : Base::split(lines, '\n')) {
      try {
        T record = Base::fromJSON<T>(Base::JSON::parse(line));
        seen_->noted.insert(idOf(record));
        if (ids.insert(idOf(record)).second) list.push_back(std::move(record));
      } catch (const Base::JSONError&) {  // torn off when the host was ended
      }
    }
  }

  void write(const std::vector<T>& list) const {
    try {
      file_.write(list);
    } catch (const Base::NotFlushed& error) {
      log_(error.what());
    }
  }

  /// Adds what others have put into the file. Throws when it cannot be read.
  void join(std::vector<T>& list) const HOLDING(seen_->monitor) {
    std::set<std::string> ids;
    for (const T& each : list) ids.insert(idOf(each));
    const auto isOwn = [&](const T& each) { return ids.contains(idOf(each)); };
    if (!seen_->isRead || Base::markOf(file_.path()) != seen_->mark) {
      const int64_t last = lastNumber();
      seen_->others = file_.loadAnew(log_, "list");
      seen_->isRead = true;
      renumber(seen_->others, list, last);
      std::erase_if(seen_->others, isOwn);
    }
    std::ranges::remove_copy_if(seen_->others, std::back_inserter(list), isOwn);
  }
  /// Gives free ids to those that have one of the list's and are another record: the two were made at different times.
  static void renumber(std::vector<T>& others, const std::vector<T>& list, int64_t last) {
    if constexpr (requires(T each) { each.id.substr(0, 1), each.at; }) {
      const auto number = [](const T& each) {
        return Base::wholeNumber(std::string_view(each.id).substr(std::min<size_t>(1, each.id.size()))).value_or(0);
      };
      for (const T& each : list) last = std::max(last, number(each));
      for (T& other : others) {
        const auto its = std::ranges::find(list, other.id, &T::id);
        if (its != list.end() && its->at != other.at) other.id = other.id.substr(0, 1) + std::to_string(++last);
      }
    }
  }
  static std::string idOf(const T& record) { return Base::idOf(Base::toJSON(record)); }

  const Base::JSONFile<std::vector<T>> file_;
  const Log log_;
  const std::shared_ptr<Seen> seen_ = std::make_shared<Seen>();
};

/// Writes a list that changes often, without anybody waiting for it: changes until a write begins are one write, and
/// those of the next `gathering` seconds too. Its end waits for the last one.
template <class T>
class ListWriter {
 public:
  /// `list` can be called as long as this lives.
  ListWriter(ListFile<T> file, std::function<std::vector<T>()> list, double gathering = 0)
      : file_(std::move(file)), list_(std::move(list)), gathering_(gathering), writes_(file_.name()) {}
  ~ListWriter() {
    Base::Monitor::Hold hold(monitor_);
    ends_ = true;
    hold.changed();
  }

  /// Keeps the list as it is now, and returns then: for a process that ends without ending this.
  void keep() const { file_.save(list_()); }

  void changed() {
    if (waiting_.exchange(true)) return;
    writes_.post([this] {
      gather();
      waiting_ = false;  // before the list is read: a later change is another write
      file_.save(list_());
    });
  }

 private:
  void gather() {
    const Base::Clock& clock = Base::monotonicClock();
    Base::Monitor::Hold hold(monitor_);
    hold.wait(
        clock, clock.now() + gathering_, [this]() HOLDING(monitor_) { return ends_; }, std::stop_token());
  }

  const ListFile<T> file_;
  const std::function<std::vector<T>()> list_;
  const double gathering_;
  std::atomic<bool> waiting_ = false;
  Base::Monitor monitor_;
  bool ends_ GUARDED_BY(monitor_) = false;
  Base::Worker writes_;  // ends first
};

}  // namespace plim_host
