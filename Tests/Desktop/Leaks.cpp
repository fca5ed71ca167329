/// What the address sanitizer shall not report: the video library loses two kilobytes with each encoder that it opens.
extern "C" const char* __lsan_default_suppressions() { return "leak:libx265\n"; }
