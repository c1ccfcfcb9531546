#pragma once

#include <memory>

namespace qv {

/// Leads to an object, seen as a T, that somebody else owns.
template <class T>
class dynamic_ptr_t {
public:
    virtual ~dynamic_ptr_t() = default;
    /// Null when the owner has let go of the object.
    virtual T* get_item() const = 0;
    virtual std::unique_ptr<dynamic_ptr_t> copy() const = 0;
};

/// By its plain address.
template <class Object, class T = Object>
class ptr_from_ptr final : public dynamic_ptr_t<T> {
public:
    explicit ptr_from_ptr(Object* object) : m_object(object) {}
    T* get_item() const override { return m_object; }
    std::unique_ptr<dynamic_ptr_t<T>> copy() const override { return std::make_unique<ptr_from_ptr>(*this); }

private:
    Object* m_object;
};

/// By the pointer that owns it, which has to outlive this view.
template <class Object, class T = Object>
class ptr_from_unique final : public dynamic_ptr_t<T> {
public:
    explicit ptr_from_unique(const std::unique_ptr<Object>& owner) : m_owner(&owner) {}
    T* get_item() const override { return m_owner->get(); }
    std::unique_ptr<dynamic_ptr_t<T>> copy() const override { return std::make_unique<ptr_from_unique>(*this); }

private:
    const std::unique_ptr<Object>* m_owner;
};

}  // namespace qv
