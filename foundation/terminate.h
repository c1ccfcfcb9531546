#pragma once

namespace qv::internals {

/// Reports a failed check to the CAD module's log and the standard error stream, and ends the program.
[[noreturn]] void terminate(const char* file, int line, const char* expression) noexcept;
[[noreturn]] void terminate(const char* file, int line, const char* expression, const char* reason) noexcept;

}  // namespace qv::internals
