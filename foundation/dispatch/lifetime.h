#pragma once

#include <memory>

namespace qv {

/// Tells whether the object that gave it still lives. Exact on the thread that destroys the object.
class is_live_t {
public:
    explicit is_live_t(const std::shared_ptr<bool>& token) : m_token(token) {}
    explicit operator bool() const noexcept { return !m_token.expired(); }

private:
    std::weak_ptr<bool> m_token;
};

/// Member or base of an object whose life others watch. A copy has a life of its own; assignment
/// ends the life that was watched so far.
class lifetime_tracker_t {
public:
    lifetime_tracker_t() = default;
    lifetime_tracker_t(const lifetime_tracker_t&) {}
    lifetime_tracker_t(lifetime_tracker_t&&) noexcept = default;
    lifetime_tracker_t& operator=(const lifetime_tracker_t&) {
        m_token = std::make_shared<bool>(false);
        return *this;
    }

    is_live_t track_lifetime() const { return is_live_t(m_token); }

private:
    std::shared_ptr<bool> m_token = std::make_shared<bool>(false);
};

}  // namespace qv
