// Fuzz target: any text as a script.

#include <cstdint>

#include "Run.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(bytes), size);
    if (!Quelba::SerializeData::IsCompiledForm(text)) RunOnBothMachines(text);
    return 0;
}
