/*
 * Writes a failed assertion to the log and the standard error stream, then aborts; the two
 * overloads differ only in the message.
 */
#include "foundation/terminate.h"

#include <cstdio>
#include <cstdlib>

#include "foundation/log/xLog.h"

namespace {

[[noreturn]] void End(const QString& message) {
    logging::xGlobalLogger::GetLogger()->WriteString(message);
    std::fputs(message.toUtf8().constData(), stderr);
    // abort needn't flush open streams, so the message is pushed out first.
    std::fflush(stderr);
    std::abort();
}

}  // namespace

void qv::internals::terminate(const char* file, int line, const char* expression) noexcept {
    // One call with all the texts keeps a "%2" within the expression from being replaced in turn.
    End(QString("Assertion failed: %1, file %2, line %3\n").arg(expression, file, QString::number(line)));
}

void qv::internals::terminate(const char* file, int line, const char* expression, const char* reason) noexcept {
    End(QString("Assertion failed: %1, file %2, line %3. Reason: %4\n")
            .arg(expression, file, QString::number(line), reason));
}
