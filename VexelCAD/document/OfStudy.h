#pragma once

#include <utility>

/// Those that were opened so far: each has a document of its own.
int CountStudies();

/// What panels remember while a study is open: undo makes them anew, and the user goes on where he was. The next study
/// begins with the first value, so that nothing of one patient reaches another, as it would in a plain static.
template <class T>
class OfStudy {
public:
    explicit OfStudy(T first = {}) : m_first(first), m_value(std::move(first)) {}

    T& operator*() {
        if (const int now = CountStudies(); std::exchange(m_study, now) != now) m_value = m_first;
        return m_value;
    }
    T* operator->() { return &**this; }

private:
    const T m_first;
    T m_value;
    int m_study = 0;
};
