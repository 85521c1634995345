#include "core/Delegate.h"

#include <cstdio>
#include <exception>

namespace core {

void ReportListenerError(const char* signal) {
    try {
        throw;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: a listener failed: %s\n", signal, error.what());
    } catch (...) {
        std::fprintf(stderr, "%s: a listener failed\n", signal);
    }
}

}  // namespace core
