// Linked into every program of a build with sanitizers.

// A finding ends the program with a signal, which no test takes for a status that it expects.
extern "C" const char* __asan_default_options() { return "abort_on_error=1"; }
extern "C" const char* __ubsan_default_options() { return "abort_on_error=1:print_stacktrace=1"; }

// Keeps its settings until the process ends.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

// What a graphics driver keeps in its own variables would count as lost once it is unloaded.
extern "C" int dlclose(void*) { return 0; }
