#include "Desktop/TextReader/TextReader.h"

#include <malloc.h>

#include <map>
#include <numeric>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Timer.h"
#include "Desktop/TextReader/Engine.h"
#include "Desktop/TextReader/Flatten.h"

namespace Desktop {
namespace {

constexpr double idleTime = 60;  ///< seconds after which the engines are let go, which hold 20 to 30 megabytes each
constexpr size_t mostEngines = 8;
constexpr int leastRows = 40;   ///< rows with text that are worth an engine of their own
constexpr int searchRows = 24;  ///< how far a cut moves to fall between two lines
constexpr int overlap = 20;     ///< rows beyond a cut that went through text

/// Engines that are kept for the next call. Any thread.
class Engines {
 public:
  /// Lends one for as long as `use` takes; waits when all are lent.
  std::vector<ReadWord> read(const std::string& language, const Picture& picture) {
    std::unique_ptr<TextEngine> engine = take(language);
    struct Return {
      Engines& all;
      const std::string& language;
      std::unique_ptr<TextEngine>& engine;
      ~Return() { all.put(language, std::move(engine)); }
    } back{*this, language, engine};
    if (!engine) engine = std::make_unique<TextEngine>(language);
    return engine->read(picture);
  }

  /// Frees those that nobody uses now.
  void letGo() {
    std::map<std::string, std::vector<std::unique_ptr<TextEngine>>> idle;
    {
      Base::Monitor::Hold hold(monitor_);
      idle.swap(idle_);
    }
    if (idle.empty()) return;
    idle.clear();
    malloc_trim(0);
  }

 private:
  /// Null when a new one may be made.
  std::unique_ptr<TextEngine> take(const std::string& language) {
    Base::Monitor::Hold hold(monitor_);
    if (!hold.wait([&]() HOLDING(monitor_) { return lent_ < mostEngines; }))
      throw std::runtime_error("the reading was stopped");
    lent_++;
    auto& idle = idle_[language];
    if (idle.empty()) return nullptr;
    std::unique_ptr<TextEngine> engine = std::move(idle.back());
    idle.pop_back();
    return engine;
  }
  void put(const std::string& language, std::unique_ptr<TextEngine> engine) {
    Base::Monitor::Hold hold(monitor_);
    lent_--;
    if (engine) idle_[language].push_back(std::move(engine));
    hold.changed();
  }

  Base::Monitor monitor_;
  std::map<std::string, std::vector<std::unique_ptr<TextEngine>>> idle_ GUARDED_BY(monitor_);
  size_t lent_ GUARDED_BY(monitor_) = 0;
};

/// Rows that one engine reads. Words whose middle lies outside of them belong to the neighbour.
struct Strip {
  int top = 0, bottom = 0;
  int readFrom = 0, readTo = 0;
};

/// Shares the text out evenly, with cuts between the lines where there is such a place.
std::vector<Strip> strips(const FlatPicture& picture) {
  const std::vector<int>& ink = picture.ink();
  const int64_t all = std::accumulate(ink.begin(), ink.end(), int64_t(0));
  const auto written = std::count_if(ink.begin(), ink.end(), [](int row) { return row > 0; });
  if (all == 0) return {};
  const auto count = std::clamp<int64_t>(written / leastRows, 1, mostEngines);
  std::vector<Strip> strips;
  int64_t before = 0;
  Strip strip;
  auto cutAt = [&](int row) {
    const int beyond = row < picture.height() && ink[row] > 0 ? overlap : 0;
    strip.bottom = row;
    strip.readTo = std::min(row + beyond, picture.height());
    strips.push_back(strip);
    strip.top = row;
    strip.readFrom = std::max(row - beyond, 0);
  };
  for (int row = 0; row < picture.height(); row++) {
    before += ink[row];
    if (before * count < all * int64_t(strips.size() + 1) || row < strip.top + leastRows / 2) continue;
    const int from = std::max(row - searchRows, strip.top + 1), to = std::min(row + searchRows, picture.height());
    if (from < to) cutAt(int(std::min_element(ink.begin() + from, ink.begin() + to) - ink.begin()));
  }
  cutAt(picture.height());
  return strips;
}

std::string engineLanguage(const std::vector<std::string>& languages) {
  static const std::map<std::string_view, std::string_view> names = {{"en", "eng"}, {"ko", "kor"}};
  std::vector<std::string_view> found;
  for (const std::string& each : languages) {
    auto known = names.find(std::string_view(each).substr(0, each.find('-')));
    if (known != names.end()) found.push_back(known->second);
  }
  if (found.empty()) throw std::runtime_error("no language of the text is known");
  return Base::joined(found, "+");
}

class ScreenTextReader : public TextReader {
 public:
  explicit ScreenTextReader(Base::Timer& timer) : timer_(timer) {}

  std::vector<TextLine> recognise(const Picture& picture, const std::vector<std::string>& languages) override;

 private:
  void keepAWhile();

  Base::Timer& timer_;
  Engines engines_;
  Base::Task release_;  // of the timer's thread alone
  Base::Monitor lock_;
  Base::Timer::Alarm alarm_ GUARDED_BY(lock_);
};

/// The call of the alarm takes no lock of ours, so that it may run while it is put off.
void ScreenTextReader::keepAWhile() {
  Base::Monitor::Hold hold(lock_);
  alarm_ = timer_.after(idleTime, [this] { release_ = Base::Task("plim.text", [this] { engines_.letGo(); }); });
}

std::vector<TextLine> ScreenTextReader::recognise(const Picture& picture, const std::vector<std::string>& languages) {
  const std::string language = engineLanguage(languages);
  const FlatPicture flat(picture);
  const std::vector<Strip> parts = strips(flat);
  std::vector<std::vector<ReadWord>> words(parts.size());
  std::vector<std::exception_ptr> failures(parts.size());
  std::vector<Base::Task> tasks;
  for (size_t i = 0; i < parts.size(); i++) {
    tasks.emplace_back("plim.text", [&, i] {
      try {
        words[i] = engines_.read(language, flat.rows(parts[i].readFrom, parts[i].readTo));
      } catch (...) {
        failures[i] = std::current_exception();
      }
    });
  }
  for (Base::Task& each : tasks) each.join();
  keepAWhile();

  std::vector<ReadWord> all;
  for (size_t i = 0; i < parts.size(); i++) {
    if (failures[i]) std::rethrow_exception(failures[i]);
    for (ReadWord& word : words[i]) {
      word.box.y += parts[i].readFrom;
      for (ReadWord::Symbol& symbol : word.symbols) symbol.box.y += parts[i].readFrom;
      const double middle = word.box.center().y;
      if (middle >= parts[i].top && middle < parts[i].bottom) all.push_back(std::move(word));
    }
  }
  return linesOf(std::move(all));
}

}  // namespace

std::unique_ptr<TextReader> makeTextReader(Base::Timer& timer) { return std::make_unique<ScreenTextReader>(timer); }

}  // namespace Desktop
