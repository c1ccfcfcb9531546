#pragma once

#include <optional>
#include <type_traits>

#include "foundation/Job.h"
#include "foundation/Result.h"
#include "foundation/jobs/xProgressBar.h"

struct ProgressLook {
    bool cancelable = true;
    bool busy = false;
    bool delayed = true;
};

namespace qv::internals {
/// Fails when `work` threw.
Status RunJob(std::function<void(Job&)> work, const xProgressBar::Title& title, const ProgressLook& look);
}  // namespace qv::internals

/// Runs `work(Job&)`, which returns a Status or a Result, behind the progress window and hands back
/// what it returned. An exception comes back as a failure.
///
///     const auto mesh = RunWithProgress(tr("Filling holes"), [&](Job& job) { return Fill(input, job); });
template <class F>
auto RunWithProgress(const xProgressBar::Title& title, F&& work, const ProgressLook& look = {})
    -> std::invoke_result_t<F&, Job&> {
    std::optional<std::invoke_result_t<F&, Job&>> result;
    const Status ran = qv::internals::RunJob([&](Job& job) { result.emplace(work(job)); }, title, look);
    if (!ran) return tl::unexpected(ran.error());
    return std::move(*result);
}
