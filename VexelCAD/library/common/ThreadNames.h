#pragma once

#include <memory>
#include <string>

namespace xUtils {

/// Names the calling thread, for debuggers and crash reports. 0 on success, -1 for null.
int SetThreadName(const char* name);

/// While it lives, names each thread that joins the task pool: the pool's own with a prefix and a number.
class SetThreadNameTBB {
public:
    SetThreadNameTBB(const std::string& mainName, const std::string& workerPrefix);
    ~SetThreadNameTBB();

private:
    class Observer;
    std::unique_ptr<Observer> m_observer;
};

}  // namespace xUtils
