#include "Desktop/TextReader/Flatten.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

namespace Desktop {
namespace {

constexpr int tile = 8;                   ///< the ground is looked for in squares of so many pixels
constexpr int around = 2, above = 1;      ///< and agreed on with so many neighbours to each side, above and below
constexpr int faintest = 48;              ///< a smaller difference from the ground is not stretched to full black
constexpr uint8_t dark = 160;             ///< below this a pixel is ink
constexpr uint8_t tinted = 220;           ///< and below this a part of a border
constexpr int widest = 40, tallest = 48;  ///< longer unbroken ink is a line or an area, not a letter

/// How often a colour occurs.
struct Votes {
  uint32_t colour = 0;
  int count = 0;
};

template <size_t most>
struct Ballot {
  void add(Votes votes) {
    auto end = all.begin() + used;
    auto found = std::find_if(all.begin(), end, [&](const Votes& each) { return each.colour == votes.colour; });
    if (found != end) {
      found->count += votes.count;
    } else {
      all[used++] = votes;
    }
  }
  Votes winner() const {
    return *std::max_element(all.begin(), all.begin() + used,
                             [](const Votes& a, const Votes& b) { return a.count < b.count; });
  }

  std::array<Votes, most> all;
  size_t used = 0;
};

/// The picture's pixels in tiles, and what each tile's ground is.
class Grounds {
 public:
  explicit Grounds(const Picture& picture)
      : picture_(picture),
        across_((picture.width() + tile - 1) / tile),
        down_((picture.height() + tile - 1) / tile),
        commonest_(size_t(across_) * down_) {
    for (int row = 0; row < down_; row++) {
      for (int column = 0; column < across_; column++) commonest_[index(column, row)] = commonestIn(column, row);
    }
  }

  int across() const { return across_; }
  int down() const { return down_; }
  size_t index(int column, int row) const { return size_t(row) * across_ + column; }
  const uint32_t* pixels(int y) const {
    return reinterpret_cast<const uint32_t*>(picture_.pixels() + y * picture_.stride());
  }

  template <class Use>
  void neighbours(int column, int row, Use use) const {
    for (int y = std::max(0, row - above); y <= std::min(down_ - 1, row + above); y++) {
      for (int x = std::max(0, column - around); x <= std::min(across_ - 1, column + around); x++) use(x, y);
    }
  }

  /// The colour that is commonest around a tile; its own row counts twice, since text runs along it.
  uint32_t ground(int column, int row) const {
    Ballot<(2 * around + 1) * (2 * above + 1)> ballot;
    neighbours(column, row, [&](int x, int y) {
      Votes votes = commonest_[index(x, y)];
      if (y == row) votes.count *= 2;
      ballot.add(votes);
    });
    return ballot.winner().colour;
  }

 private:
  Votes commonestIn(int column, int row) const {
    const int left = column * tile, right = std::min(left + tile, picture_.width());
    const int top = row * tile, bottom = std::min(top + tile, picture_.height());
    Ballot<size_t(tile) * tile> ballot;
    for (int y = top; y < bottom; y++) {
      const uint32_t* line = pixels(y);
      for (int x = left; x < right;) {
        const int from = x;
        while (x < right && line[x] == line[from]) x++;
        ballot.add({line[from], x - from});
      }
    }
    return ballot.winner();
  }

  const Picture& picture_;
  const int across_, down_;
  std::vector<Votes> commonest_;
};

int difference(uint32_t a, uint32_t b) {
  int most = 0;
  for (int shift : {0, 8, 16}) most = std::max(most, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
  return most;
}

/// Calls with the beginning and end of each run of ink, `step` apart from pixel to pixel.
template <class Use>
void inkRuns(const uint8_t* pixels, int count, size_t step, uint8_t ink, Use use) {
  for (int at = 0; at < count; at++) {
    if (pixels[at * step] >= ink) continue;
    const int from = at;
    while (at < count && pixels[at * step] < ink) at++;
    use(from, at);
  }
}

/// One tile of the grey picture, which holds how far each pixel is from the ground.
class Tile {
 public:
  Tile(const Grounds& grounds, int column, int row, int width, int height, uint8_t* grey)
      : grounds_(grounds),
        column_(column),
        row_(row),
        left_(column * tile),
        top_(row * tile),
        right_(std::min(left_ + tile, width)),
        bottom_(std::min(top_ + tile, height)),
        width_(width),
        grey_(grey) {}

  template <class Use>
  void pixels(Use use) const {
    for (int y = top_; y < bottom_; y++) {
      for (int x = left_; x < right_; x++) use(grounds_.pixels(y)[x], at(x, y));
    }
  }

  /// Where another ground reaches in from the neighbour, it is no ink either.
  void admitNeighbours(const std::vector<uint32_t>& all) const {
    const uint32_t own = all[grounds_.index(column_, row_)];
    auto admit = [&](int column, int row, int dx, int dy) {
      if (column < 0 || row < 0 || column >= grounds_.across() || row >= grounds_.down()) return;
      const uint32_t other = all[grounds_.index(column, row)];
      if (other == own) return;
      const int startX = dx < 0 ? right_ - 1 : left_, startY = dy < 0 ? bottom_ - 1 : top_;
      for (int i = 0; i < tile; i++) {
        int x = dx ? startX : left_ + i, y = dy ? startY : top_ + i;
        for (; inside(x, y) && grounds_.pixels(y)[x] == other; x += dx, y += dy) at(x, y) = 0;
      }
    };
    admit(column_ - 1, row_, 1, 0);
    admit(column_ + 1, row_, -1, 0);
    admit(column_, row_ - 1, 0, 1);
    admit(column_, row_ + 1, 0, -1);
  }

 private:
  bool inside(int x, int y) const { return x >= left_ && x < right_ && y >= top_ && y < bottom_; }
  uint8_t& at(int x, int y) const { return grey_[size_t(y) * width_ + x]; }

  const Grounds& grounds_;
  const int column_, row_, left_, top_, right_, bottom_, width_;
  uint8_t* const grey_;
};

}  // namespace

FlatPicture::FlatPicture(const Picture& picture)
    : width_(picture.width()), grey_(size_t(picture.width()) * picture.height()), ink_(picture.height()) {
  const Grounds grounds(picture);
  auto eachTile = [&](auto use) {
    for (int row = 0; row < grounds.down(); row++) {
      for (int column = 0; column < grounds.across(); column++) {
        use(column, row, grounds.index(column, row), Tile(grounds, column, row, width_, height(), grey_.data()));
      }
    }
  };
  std::vector<uint32_t> ground(size_t(grounds.across()) * grounds.down());
  std::vector<int> strongest(ground.size());
  eachTile([&](int column, int row, size_t index, const Tile&) { ground[index] = grounds.ground(column, row); });
  eachTile([&](int, int, size_t index, const Tile& tile) {
    tile.pixels([&](uint32_t pixel, uint8_t& grey) { grey = uint8_t(difference(pixel, ground[index])); });
    tile.admitNeighbours(ground);
    tile.pixels([&](uint32_t, uint8_t& grey) { strongest[index] = std::max<int>(strongest[index], grey); });
  });
  eachTile([&](int column, int row, size_t, const Tile& tile) {
    int most = faintest;
    grounds.neighbours(column, row, [&](int x, int y) { most = std::max(most, strongest[grounds.index(x, y)]); });
    tile.pixels([&](uint32_t, uint8_t& grey) { grey = uint8_t(255 - std::min(255, grey * 255 / most)); });
  });
  eraseLines();
  for (int y = 0; y < height(); y++) {
    inkRuns(&grey_[size_t(y) * width_], width_, 1, dark, [&](int from, int to) { ink_[y] += to - from; });
  }
}

void FlatPicture::eraseLines() {
  std::vector<uint8_t> cleaned = grey_;
  for (int y = 0; y < height(); y++) {
    const size_t row = size_t(y) * width_;
    inkRuns(&grey_[row], width_, 1, dark, [&](int from, int to) {
      if (to - from >= widest) std::fill(&cleaned[row + from], &cleaned[row] + to, 255);
    });
  }
  for (int x = 0; x < width_; x++) {
    inkRuns(&grey_[x], height(), width_, tinted, [&](int from, int to) {
      if (to - from < tallest) return;
      for (int y = from; y < to; y++) cleaned[size_t(y) * width_ + x] = 255;
    });
  }
  grey_ = std::move(cleaned);
}

Picture FlatPicture::rows(int top, int bottom) const {
  std::vector<uint32_t> pixels(size_t(width_) * (bottom - top));
  std::transform(grey_.begin() + size_t(top) * width_, grey_.begin() + size_t(bottom) * width_, pixels.begin(),
                 [](uint8_t grey) { return grey * 0x010101u; });
  return Picture::ofBGRA(reinterpret_cast<const uint8_t*>(pixels.data()), width_, bottom - top, size_t(width_) * 4,
                         true);
}

}  // namespace Desktop
