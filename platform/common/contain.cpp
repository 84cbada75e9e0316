#include "platform/common/contain.h"

#include "platform/common/command_line.h"

#include <exception>
#include <new>

// The texts stand here and not in texts/: they must come also when no file can be read
void printException() noexcept {
    try {
        try {
            throw;
        } catch (const std::bad_alloc&) {
            cxutPrintf("Some work was left undone: there is not enough memory.\n");
        } catch (const std::exception& error) {
            cxutPrintf("Some work was left undone: %s\n", error.what());
        } catch (...) {
            cxutPrintf("Some work was left undone.\n");
        }
    } catch (...) { // not even the text could be made
    }
}
