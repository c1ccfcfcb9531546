#pragma once

#include <any>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <typeindex>
#include <optional>
#include <vector>

/// Callbacks that others register on an object. The signature tells events apart: Notify reaches exactly the callbacks
/// of its own. Owners are called in the order of their first registration, those registered to the front before all
/// others. An owner may leave, or die, while a notification runs: it isn't called any more.
class xLambdaObserver {
public:
    xLambdaObserver() = default;
    virtual ~xLambdaObserver() = default;
    /// Whoever listens, listens to the one object and not to its copies.
    xLambdaObserver(const xLambdaObserver&) : xLambdaObserver() {}
    xLambdaObserver& operator=(const xLambdaObserver&) { return *this; }

    /// Also ends a block.
    template <class T, class F>
    void RegisterLambda(T* owner, F&& callback, bool front = false) {
        std::function function(std::forward<F>(callback));
        const std::type_index signature = typeid(function);
        Append(owner, signature, std::make_shared<const std::any>(std::move(function)), front);
    }
    void UnregisterLambda(const void* owner);
    void BlockLambda(const void* owner, bool blocked);

    /// `F` is the std::function type of the callbacks.
    template <class F, class T>
    bool IsSpecifiedLambdaRegistered(T* owner) const {
        return Has(owner, typeid(F));
    }
    template <class F, class T>
    void UnregisterSpecifiedLambda(T* owner) {
        Remove(owner, typeid(F));
    }

    /// Calls on this thread, one after the other; what a callback throws ends the round.
    template <class F, class... Args>
    void Notify(Args... args) const {
        for (const auto& weak : Collect(typeid(F)))
            if (const auto callback = weak.lock()) (*std::any_cast<F>(callback.get()))(args...);
    }
    /// The event without arguments.
    void Notify() const { Notify<std::function<void()>>(); }

private:
    using callback_ptr = std::shared_ptr<const std::any>;
    struct Registered {
        std::type_index signature;
        callback_ptr callback;
    };
    struct Owner {
        std::vector<Registered> callbacks;
        std::optional<int> priority;
        bool blocked = false;
    };

    void Append(const void* owner, std::type_index signature, callback_ptr callback, bool front);
    bool Has(const void* owner, std::type_index signature) const;
    void Remove(const void* owner, std::type_index signature);
    std::vector<std::weak_ptr<const std::any>> Collect(std::type_index signature) const;

    mutable std::recursive_mutex m_mutex;
    std::map<const void*, Owner> m_owners;
    int m_nextBack = 0, m_nextFront = -1;
};
