// Linked into every program of a build with sanitizers.

// Keeps its settings until the process ends.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

// What a graphics driver keeps in its own variables would count as lost once it is unloaded.
extern "C" int dlclose(void*) { return 0; }
