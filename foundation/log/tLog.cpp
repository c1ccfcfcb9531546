/*
 * Looks up the newest log of the current Context at each use of tLog, and opens and ends logs by
 * name there. Without a Context, InitLog and EndLog do nothing.
 */
#include "foundation/log/tLog.h"

#include "foundation/Context.h"
#include "foundation/log/ModuleLogs.h"
#include "foundation/settings/xIni.h"

namespace {
std::shared_ptr<TSimpleLogger> CurrentLog() {
    Context* context = Context::Current();
    return context ? context->logs().Current() : nullptr;
}
}  // namespace

CurrentLogName::operator bool() const {
    return CurrentLog() != nullptr;
}

std::shared_ptr<TSimpleLogger> CurrentLogName::operator->() const {
    // Has no logger and swallows lines, so callers needn't test for a log.
    static const auto silent = std::make_shared<TSimpleLogger>();
    const auto log = CurrentLog();
    return log ? log : silent;
}

void InitLog(const QString& fileName) {
    Context* context = Context::Current();
    if (!context) return;
    context->logs().Open(fileName);
    const auto log = context->logs().Find(fileName);
    // With 0 the log gets a notice, and "Program START" is dropped.
    log->setEnabled(ReadIntegerSetting("MainSettings", "Logging", 1));
    log->writeStringToLog("Program START");
}

void EndLog(const QString& fileName) {
    if (Context* context = Context::Current())
        context->logs().Close(fileName.isEmpty() ? context->logs().CurrentName() : fileName);
}
