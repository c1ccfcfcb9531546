/*
 * Handles fatal signals by writing a report from text that was prepared beforehand in static
 * buffers. While the program runs, SetHead and AddLine fill those buffers under a mutex. On a
 * crash OnCrash passes them to WriteReport, which uses plain file descriptors, and then a forked
 * child gathers further evidence. Finally the signal is raised again with its default action, so
 * that the process still ends as crashed. Install has to run first, because it supplies the path
 * and the callback.
 */
#include "foundation/reports/crashSignals.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <mutex>

namespace crashSignals {
namespace {

constexpr int kSignals[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT};
constexpr std::size_t kLines = 100;
/// Drawing windows takes more than the usual stack for signals; untouched pages cost nothing.
constexpr std::size_t kStackSize = std::size_t{4} << 20;
constexpr unsigned kSecondsForEvidence = 5;

template <std::size_t N>
struct FixedText {
    char text[N] = {};
    std::size_t size = 0;

    void Set(std::string_view from) {
        size = 0;
        // One byte is kept for the terminator, so a line of 300 bytes in a FixedText<256> keeps
        // its first 255.
        const std::size_t length = std::min(from.size(), N - 1);
        std::memcpy(text, from.data(), length);
        text[length] = 0;
        size = length;
    }
    std::string_view View() const { return {text, std::min(size, N - 1)}; }
};

std::mutex mutex;  // for writers; the handler reads without it
FixedText<4096> reportPath;
FixedText<8192> head;
FixedText<256> lines[kLines];
std::atomic<std::size_t> lineCount{0};
std::function<void()> evidence;
void* stack = nullptr;
// Thread id of the thread that reports the crash, or zero while there is none.
std::atomic<pid_t> crashing{0};

// write() may take fewer bytes than it was given, so the rest is offered again. An error drops
// what is left.
void Put(int file, std::string_view text) {
    while (!text.empty()) {
        const ssize_t written = write(file, text.data(), text.size());
        if (written <= 0) return;
        text.remove_prefix(static_cast<std::size_t>(written));
    }
}

// The lowest digit comes out first, so the text grows backwards from the end of the buffer; zero
// still gives "0". A 64-bit value has at most 20 decimal digits, so 24 places are enough for bases
// 10 and 16, but not for base 2.
void PutNumber(int file, std::uintptr_t value, unsigned base) {
    char digits[24];
    char* start = std::end(digits);
    do *--start = "0123456789abcdef"[value % base];
    while (value /= base);
    Put(file, {start, static_cast<std::size_t>(std::end(digits) - start)});
}

void WriteReport(int signal, const void* address) {
    const int file = open(reportPath.text, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file < 0) return;
    Put(file, head.View());
    Put(file, "Signal: ");
    PutNumber(file, static_cast<std::uintptr_t>(signal), 10);
    Put(file, "\nAddress: 0x");
    PutNumber(file, reinterpret_cast<std::uintptr_t>(address), 16);
    Put(file, "\nSeconds since 1970: ");
    PutNumber(file, static_cast<std::uintptr_t>(time(nullptr)), 10);
    Put(file, "\n\nStack:\n");
    WriteStack(file);
    Put(file, "\nBefore it:\n");
    const std::size_t end = lineCount;
    // The count never wraps to the ring's size, so it also tells where the oldest line is. After
    // 250 lines, i runs from 150 to 249, which reads slots 50 to 99 and then 0 to 49.
    for (std::size_t i = end > kLines ? end - kLines : 0; i < end; ++i) {
        Put(file, lines[i % kLines].View());
        Put(file, "\n");
    }
    close(file);
}

void GatherEvidence() {
    // _Fork takes none of the locks that the crashed thread may hold.
    const pid_t child = _Fork();
    if (child == 0) {
        // A crash inside the evidence must end the child and not start a second report.
        for (const int signal : kSignals) ::signal(signal, SIG_DFL);
        // The child inherits the signal mask of the running handler, in which the crashing signal
        // is blocked.
        sigset_t none;
        sigemptyset(&none);
        sigprocmask(SIG_SETMASK, &none, nullptr);
        // The default action of SIGALRM ends a child that hangs, which also frees the parent from
        // waitpid.
        alarm(kSecondsForEvidence);
        evidence();
        // Skips the exit handlers and static destructors, which are the parent's business.
        _exit(0);
    }
    while (child > 0 && waitpid(child, nullptr, 0) < 0 && errno == EINTR) {
    }
}

void OnCrash(int signal, siginfo_t* info, void*) {
    pid_t none = 0;
    const pid_t self = gettid();
    // When the exchange fails, `none` receives the id of the reporting thread. If that is this
    // very thread, it crashed again while reporting, and it goes straight on to the default
    // action.
    if (crashing.compare_exchange_strong(none, self)) {
        WriteReport(signal, info->si_addr);
        if (evidence) GatherEvidence();
    } else if (none != self) {
        // Another thread is writing the report and will end the process.
        for (;;) pause();
    }
    // What happened happens again, without us.
    ::signal(signal, SIG_DFL);
    // The signal is blocked until this handler returns, so it stays pending and strikes then.
    raise(signal);
}

}  // namespace

void Install(std::string_view path, std::function<void()> gather) {
    reportPath.Set(path);
    evidence = std::move(gather);
    crashing = 0;
    // The first call loads a library, which a crashed process shouldn't do.
    void* frame = nullptr;
    backtrace(&frame, 1);
    if (!stack) stack = mmap(nullptr, kStackSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    // After a stack overflow the handler has no room on the normal stack. An alternate stack holds
    // only for the thread that sets it, here the caller of Install.
    const stack_t own{stack, 0, kStackSize};
    if (stack != MAP_FAILED) sigaltstack(&own, nullptr);
    struct sigaction action = {};
    action.sa_sigaction = &OnCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const int signal : kSignals) sigaction(signal, &action, nullptr);
}

// The signals go back to their defaults first, so that no later crash finds the callback half
// destroyed.
void Uninstall() {
    for (const int signal : kSignals) ::signal(signal, SIG_DFL);
    evidence = nullptr;
}

void SetHead(std::string_view text) {
    const std::lock_guard lock(mutex);
    head.Set(text);
}

void AddLine(std::string_view line) {
    const std::lock_guard lock(mutex);
    lines[lineCount % kLines].Set(line);
    ++lineCount;
}

// The mutex is held during the callbacks, so `write` must not call AddLine or SetHead.
void WriteLines(const std::function<void(std::string_view)>& write) {
    const std::lock_guard lock(mutex);
    const std::size_t end = lineCount;
    for (std::size_t i = end > kLines ? end - kLines : 0; i < end; ++i) write(lines[i % kLines].View());
}

void WriteStack(int file) {
    void* frames[128];
    const int count = backtrace(frames, static_cast<int>(std::size(frames)));
    for (int i = 0; i < count; ++i) {
        // Only the file's name: its folder may tell who the user is.
        Dl_info info = {};
        dladdr(frames[i], &info);
        const char* slash = info.dli_fname ? std::strrchr(info.dli_fname, '/') : nullptr;
        Put(file, slash ? slash + 1 : "?");
        Put(file, " ");
        if (info.dli_sname) Put(file, info.dli_sname);
        Put(file, " +0x");
        // The offset counts from the function if its name is known, otherwise from where the file
        // was loaded: a frame at 0x5010 in a function at 0x5000 gives +0x10. With neither known,
        // the base is null and the frame's full address is printed.
        const void* start = info.dli_sname ? info.dli_saddr : info.dli_fbase;
        PutNumber(file, reinterpret_cast<std::uintptr_t>(frames[i]) - reinterpret_cast<std::uintptr_t>(start), 16);
        Put(file, "\n");
    }
}

}  // namespace crashSignals
