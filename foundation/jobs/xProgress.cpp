/*
 * Passes percentages from a running job to the callback that is set; the lambda jobs call their
 * function, if there is one.
 */
#include "foundation/jobs/xProgress.h"

void xProgress::NotifyProgressUpdate(int percent) {
    // Held during the call, so SetProgressCallback returns only after a running callback, and a
    // callback must not call either method.
    const std::lock_guard lock(m_progressMutex);
    if (m_progressCallback) m_progressCallback(percent);
}

void xProgress::SetProgressCallback(std::function<void(int)> callback) {
    const std::lock_guard lock(m_progressMutex);
    m_progressCallback.swap(callback);
}

void xLambdaProgress::Execute() {
    if (m_task) m_task();
}

void xLambdaProgressWithUpdate::Execute() {
    if (m_task) m_task([this](int percent) { NotifyProgressUpdate(percent); }, m_abort);
}
