#pragma once

#include <functional>
#include <string_view>

/// Writes a report when the program crashes. What it says lies ready in fixed memory, because a crashed
/// process can't be trusted to allocate or lock.
namespace crashSignals {

/// `evidence` runs last, in a forked copy of the process that is given five seconds: it may do anything.
void Install(std::string_view reportPath, std::function<void()> evidence);
void Uninstall();

/// What stands at the head of the report.
void SetHead(std::string_view text);
/// One of the last things that happened.
void AddLine(std::string_view line);
/// These lines, oldest first.
void WriteLines(const std::function<void(std::string_view)>& write);

/// The calling thread's stack, function by function.
void WriteStack(int fileDescriptor);

}  // namespace crashSignals
