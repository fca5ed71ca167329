#include "PlimCore/Outline/OutlineDelta.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

struct Change {
  enum class Kind { kept, gone, added };
  Kind kind;
  const AXRow* row;  ///< of the earlier list for `gone`, else of the later one
};

/// The line without the focus, which moves with every step.
std::string_view still(std::string_view text) {
  constexpr std::string_view mark = " focused";
  if (text.ends_with(mark)) text.remove_suffix(mark.size());
  return text;
}

std::string_view roleOf(std::string_view text) { return text.substr(0, text.find(' ')); }

/// Equal texts get equal numbers, so that lines compare quickly.
class Numbers {
 public:
  std::vector<uint32_t> of(std::span<const AXRow> rows) {
    std::vector<uint32_t> list;
    list.reserve(rows.size());
    for (const AXRow& row : rows) {
      list.push_back(known_.try_emplace(still(row.compared()), static_cast<uint32_t>(known_.size())).first->second);
    }
    return list;
  }

 private:
  std::unordered_map<std::string_view, uint32_t> known_;
};

/// The fewest changes that lead from one list to the other; missing when they are more than `most`. The search is that
/// of E. W. Myers: with each change more, it looks how far into the lists one comes on each diagonal `k = x - y`.
class Comparison {
 public:
  Comparison(std::span<const AXRow> from, std::span<const AXRow> to) : from_(from), to_(to) {
    Numbers numbers;
    a_ = numbers.of(from);
    b_ = numbers.of(to);
    while (head_ < std::min(a_.size(), b_.size()) && a_[head_] == b_[head_]) head_++;
    n_ = static_cast<int>(a_.size() - head_);
    m_ = static_cast<int>(b_.size() - head_);
    while (n_ > 0 && m_ > 0 && same(n_ - 1, m_ - 1)) n_--, m_--;
  }

  std::optional<std::vector<Change>> changes(int most) {
    if (std::abs(n_ - m_) > most) return std::nullopt;
    std::vector<int> furthest(2 * static_cast<size_t>(most) + 3, 0);
    int* reached = &furthest[static_cast<size_t>(most) + 1];
    for (int count = 0; count <= most; count++) {
      reached_.emplace_back(reached - count - 1, reached + count + 2);
      for (int k = -count; k <= count; k += 2) {
        int x = adds(reached, k, count) ? reached[k + 1] : reached[k - 1] + 1;
        while (x < n_ && x - k < m_ && same(x, x - k)) x++;
        reached[k] = x;
        if (x >= n_ && x - k >= m_) return way();
      }
    }
    return std::nullopt;
  }

 private:
  bool same(int x, int y) const { return a_[head_ + static_cast<size_t>(x)] == b_[head_ + static_cast<size_t>(y)]; }
  /// Whether the last step onto a diagonal adds a line, not takes one away.
  static bool adds(const int* reached, int k, int count) {
    return k == -count || (k != count && reached[k - 1] < reached[k + 1]);
  }

  /// Follows the search back from its end.
  std::vector<Change> way() const {
    using enum Change::Kind;
    std::vector<Change> list;
    for (size_t y = to_.size(); y > head_ + static_cast<size_t>(m_); y--) list.push_back({kept, &to_[y - 1]});
    int x = n_, y = m_;
    for (int count = static_cast<int>(reached_.size()) - 1; count >= 0; count--) {
      const int* reached = &reached_[static_cast<size_t>(count)][static_cast<size_t>(count) + 1];
      const int k = x - y;
      const bool added = adds(reached, k, count);
      const int fromX = count == 0 ? 0 : reached[added ? k + 1 : k - 1];
      const int fromY = count == 0 ? 0 : fromX - (added ? k + 1 : k - 1);
      for (; x > fromX && y > fromY; x--, y--) list.push_back({kept, &to_[head_ + static_cast<size_t>(y) - 1]});
      if (count == 0) break;
      list.push_back(added ? Change{Change::Kind::added, &to_[head_ + static_cast<size_t>(fromY)]}
                           : Change{gone, &from_[head_ + static_cast<size_t>(fromX)]});
      x = fromX, y = fromY;
    }
    for (size_t i = head_; i > 0; i--) list.push_back({kept, &to_[i - 1]});
    std::ranges::reverse(list);
    return list;
  }

  std::span<const AXRow> from_, to_;
  std::vector<uint32_t> a_, b_;
  size_t head_ = 0;    ///< lines that both begin with
  int n_ = 0, m_ = 0;  ///< how many follow until they end alike
  std::vector<std::vector<int>> reached_;
};

/// What the view shows of the rows: words that repeat the line before are left out.
std::vector<AXRow> shown(std::span<const AXRow> rows) {
  std::vector<AXRow> list(rows.begin(), rows.end());
  auto rest = std::ranges::unique(list, {}, &AXRow::text);
  list.erase(rest.begin(), rest.end());
  return list;
}

/// Of a line that holds several elements its beginning tells which it is, where nothing in it is new.
std::string beginning(std::string line, const AXRow& row) {
  constexpr size_t most = 80;  // bytes
  constexpr std::string_view between = " | ";
  const size_t end = row.whole.empty() || line.size() <= most ? line.npos : line.find(between, most);
  return end == line.npos ? line : line.substr(0, end).append(between).append("…");
}

void write(std::string& out, const Change& change, OutlineView view) {
  constexpr std::string_view marks[] = {"  ", "- ", "+ "};
  if (!out.empty()) out += '\n';
  out += marks[static_cast<size_t>(change.kind)];
  if (change.kind == Change::Kind::added) return AXOutline::write(out, *change.row, view);
  std::string line;
  if (change.kind == Change::Kind::gone) {
    line.append(view == OutlineView::text ? 0 : static_cast<size_t>(change.row->depth), ' ')
        .append(change.row->compared());
  } else {
    AXOutline::write(line, *change.row, view);
  }
  out += beginning(std::move(line), *change.row);
}

/// Takes back the change of the line that is told elsewhere: a new text in place of another one of the same role.
void settle(std::vector<Change>& list, std::string_view told) {
  const auto added = std::ranges::find_if(list, [&](const Change& each) {
    return each.kind == Change::Kind::added && still(each.row->text) == still(told);
  });
  if (added == list.end()) return;
  auto isBefore = [&](auto each) {
    return each->kind == Change::Kind::gone && roleOf(each->row->text) == roleOf(told);
  };
  if (added != list.begin() && isBefore(std::prev(added))) {
    added->kind = Change::Kind::kept;
    list.erase(std::prev(added));
  } else if (std::next(added) != list.end() && isBefore(std::next(added))) {
    added->kind = Change::Kind::kept;
    list.erase(std::next(added));
  }
}

std::optional<std::string> difference(std::span<const AXRow> from, std::span<const AXRow> to, OutlineView view,
                                      const CorePolicy& policy, const std::vector<std::string>& told) {
  const double most = policy.agentDeltaMaxShare * static_cast<double>(to.size());
  std::optional<std::vector<Change>> changes = Comparison(from, to).changes(static_cast<int>(most));
  if (!changes) return std::nullopt;
  for (const std::string& each : told) settle(*changes, each);

  const std::vector<Change>& list = *changes;
  std::string out;
  const auto around = static_cast<size_t>(policy.agentDeltaContext);
  size_t shownTo = 0;  // the first change that is not written yet
  for (size_t i = 0; i < list.size(); i++) {
    if (list[i].kind == Change::Kind::kept) continue;
    for (size_t at = std::max(shownTo, i - std::min(i, around)); at < i; at++) write(out, list[at], view);
    write(out, list[i], view);
    shownTo = i + 1;
    for (; shownTo < list.size() && shownTo <= i + around && list[shownTo].kind == Change::Kind::kept; shownTo++) {
      write(out, list[shownTo], view);
    }
  }
  return out;
}

}  // namespace

std::optional<std::string> OutlineDelta::lines(std::span<const AXRow> from, std::span<const AXRow> to, OutlineView view,
                                               const CorePolicy& policy, const std::vector<std::string>& told) {
  if (view != OutlineView::text) return difference(from, to, view, policy, told);
  return difference(shown(from), shown(to), view, policy, told);
}

}  // namespace PlimCore
