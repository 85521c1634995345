#include "core/Delegate.h"

#include <exception>

#include "core/Log.h"

namespace core {

void ReportListenerError(const char* signal) {
    try {
        throw;
    } catch (const std::exception& error) {
        Log::Error("{}: a listener failed: {}", signal, error.what());
    } catch (...) {
        Log::Error("{}: a listener failed", signal);
    }
}

}  // namespace core
