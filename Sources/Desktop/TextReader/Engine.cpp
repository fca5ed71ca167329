#include "Desktop/TextReader/Engine.h"

#include <fmt/format.h>
#include <tesseract/capi.h>
#include <algorithm>

#include <array>

#include "System/Library.h"

namespace Desktop {
namespace {

/// The letters are read best when they are enlarged by this.
constexpr double enlargement = 1.5;
constexpr int pointsPerInch = 96;

#define TESSERACT_FUNCTION(name) decltype(Tess##name)* const name = library.get<decltype(Tess##name)>("Tess" #name)

struct Tesseract {
  const System::Library library{fmt::format("libtesseract.so.{}", TESSERACT_MAJOR_VERSION)};
  TESSERACT_FUNCTION(BaseAPICreate);
  TESSERACT_FUNCTION(BaseAPIDelete);
  TESSERACT_FUNCTION(BaseAPIInit4);
  TESSERACT_FUNCTION(BaseAPISetVariable);
  TESSERACT_FUNCTION(BaseAPISetPageSegMode);
  TESSERACT_FUNCTION(BaseAPISetImage);
  TESSERACT_FUNCTION(BaseAPISetSourceResolution);
  TESSERACT_FUNCTION(BaseAPIRecognize);
  TESSERACT_FUNCTION(BaseAPIGetIterator);
  TESSERACT_FUNCTION(BaseAPIClear);
  TESSERACT_FUNCTION(ResultIteratorDelete);
  TESSERACT_FUNCTION(ResultIteratorGetPageIteratorConst);
  TESSERACT_FUNCTION(ResultIteratorNext);
  TESSERACT_FUNCTION(ResultIteratorGetUTF8Text);
  TESSERACT_FUNCTION(PageIteratorBoundingBox);
  TESSERACT_FUNCTION(PageIteratorIsAtBeginningOf);
  TESSERACT_FUNCTION(DeleteText);
  /// Of the library's own helper for threads.
  void (*const setParallelLevels)(int) = library.get<void(int)>("omp_set_max_active_levels");
};

#undef TESSERACT_FUNCTION

const Tesseract& tesseractLibrary() {
  static const Tesseract loaded;
  return loaded;
}

Rectangle boxOf(const TessPageIterator* at, TessPageIteratorLevel level) {
  int left = 0, top = 0, right = 0, bottom = 0;
  tesseractLibrary().PageIteratorBoundingBox(at, level, &left, &top, &right, &bottom);
  return {left / enlargement, top / enlargement, (right - left) / enlargement, (bottom - top) / enlargement};
}

}  // namespace

struct TextEngine::Handle {
  ~Handle() { tesseractLibrary().BaseAPIDelete(api); }
  TessBaseAPI* const api = tesseractLibrary().BaseAPICreate();
};

TextEngine::TextEngine(const std::string& language) : handle_(std::make_unique<Handle>()) {
  // Word lists would turn keys and names into words.
  std::array<std::string, 5> lists{"load_system_dawg", "load_freq_dawg", "load_punc_dawg", "load_number_dawg",
                                   "load_bigram_dawg"};
  std::array<char*, 5> names, values;
  char no[] = "0";
  std::transform(lists.begin(), lists.end(), names.begin(), [](std::string& each) { return each.data(); });
  values.fill(no);
  if (tesseractLibrary().BaseAPIInit4(handle_->api, nullptr, language.c_str(), tesseract::OEM_LSTM_ONLY, nullptr, 0,
                                      names.data(), values.data(), names.size(), false) != 0) {
    throw std::runtime_error(fmt::format("the text recogniser has no data for \"{}\"", language));
  }
  tesseractLibrary().BaseAPISetVariable(handle_->api, "debug_file", "/dev/null");
  tesseractLibrary().BaseAPISetPageSegMode(handle_->api, tesseract::PSM_SPARSE_TEXT);
}

TextEngine::~TextEngine() = default;

std::vector<ReadWord> TextEngine::read(const Picture& picture) {
  // Several engines share the processors already.
  tesseractLibrary().setParallelLevels(0);
  const Picture large =
      picture.scaled(int(std::lround(picture.width() * enlargement)), int(std::lround(picture.height() * enlargement)));
  TessBaseAPI* const api = handle_->api;
  tesseractLibrary().BaseAPISetImage(api, large.pixels(), large.width(), large.height(), 4, int(large.stride()));
  tesseractLibrary().BaseAPISetSourceResolution(api, int(pointsPerInch * enlargement));
  if (tesseractLibrary().BaseAPIRecognize(api, nullptr) != 0) throw std::runtime_error("the text recogniser failed");

  std::vector<ReadWord> words;
  auto release = [](TessResultIterator* iterator) { tesseractLibrary().ResultIteratorDelete(iterator); };
  const std::unique_ptr<TessResultIterator, decltype(release)> at(tesseractLibrary().BaseAPIGetIterator(api), release);
  if (at) {
    const TessPageIterator* place = tesseractLibrary().ResultIteratorGetPageIteratorConst(at.get());
    do {
      if (tesseractLibrary().PageIteratorIsAtBeginningOf(place, tesseract::RIL_WORD)) {
        words.push_back({.box = boxOf(place, tesseract::RIL_WORD)});
      }
      char* text = tesseractLibrary().ResultIteratorGetUTF8Text(at.get(), tesseract::RIL_SYMBOL);
      if (!text) continue;
      words.back().symbols.push_back({text, boxOf(place, tesseract::RIL_SYMBOL)});
      tesseractLibrary().DeleteText(text);
    } while (tesseractLibrary().ResultIteratorNext(at.get(), tesseract::RIL_SYMBOL));
  }
  tesseractLibrary().BaseAPIClear(api);
  return words;
}

}  // namespace Desktop
