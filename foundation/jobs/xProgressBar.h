#pragma once

#include <QString>
#include <functional>
#include <memory>
#include <string>

#include "foundation/jobs/xProgress.h"

/// Long work behind a progress window. The call returns when the work has ended; the window stays
/// alive meanwhile. What the work throws is thrown again to the caller.
///
/// While a run is under way every further one, also from inside its job, works on the calling thread
/// without a window and can't be cancelled.
namespace xProgressBar {

/// The caption: a translated text, or plain UTF-8.
struct Title {
    Title(const QString& caption) : text(caption) {}
    Title(const std::string& caption) : text(caption.c_str()) {}
    Title(const char* caption) : text(caption) {}
    QString text;
};

/// `delayed` work that ends at once shows no window.
bool ExecuteProgress(std::function<void()>&& work, const Title& title, bool delayed);
/// True when the user asked to cancel. A `busy` bar only shows that something goes on.
bool ExecuteProgress(std::unique_ptr<xProgress>&& job, const Title& title, bool cancelable, bool busy, bool delayed);

bool IsProgressActive();

}  // namespace xProgressBar
