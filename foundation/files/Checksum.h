#pragma once

#include <cstddef>
#include <memory>
#include <string>

/// A fast 128-bit sum that notices every kind of accidental damage. It is no protection against intent.
class Checksum {
public:
    Checksum();
    ~Checksum();

    void Add(const void* bytes, std::size_t count);
    /// Of everything added so far, as hexadecimal digits.
    std::string Text() const;

private:
    struct State;
    std::unique_ptr<State> m_state;
};
