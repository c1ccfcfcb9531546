#pragma once

#include <QEventLoop>
#include <optional>
#include <thread>

#include "foundation/Result.h"

/// Runs `work` on a thread of its own while this thread goes on with its events. Returns its result; an exception
/// becomes a failure.
template <class Work>
auto InBackground(Work work) {
    std::optional<decltype(work())> result;
    QEventLoop loop;
    std::thread thread([&] {
        try {
            result.emplace(work());
        } catch (const std::exception& fault) {
            result.emplace(Fail(Failure::Kind::Internal, std::string("The program has failed: ") + fault.what()));
        }
        QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection);
    });
    loop.exec();
    thread.join();
    return std::move(*result);
}
