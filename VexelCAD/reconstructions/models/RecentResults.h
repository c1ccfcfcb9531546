/*
 * Keeps the latest results of slow work under a key made from their inputs. The caller adds the
 * inputs to Ingredients and passes them to Get, which runs `make` only when the key isn't known.
 * An input that `make` uses but the key lacks would bring back a result for other values.
 */
#pragma once

#include <list>
#include <memory>
#include <mutex>
#include <string>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Result.h"

/// Tells what something was made from.
class Ingredients {
public:
    template <class T>
    requires std::is_arithmetic_v<T> Ingredients& Add(const T& value) {
        return Add(std::string_view(reinterpret_cast<const char*>(&value), sizeof(value)));
    }
    Ingredients& Add(const ml::vec3d& v) { return Add(v.x).Add(v.y).Add(v.z); }
    Ingredients& Add(xPolyData* mesh) {
        // A null mesh leaves its own entry, so that the inputs after it keep their places.
        if (!mesh) return Add(0);
        const auto points = mesh->Points();
        const auto triangles = mesh->Triangles();
        Add(std::string_view(reinterpret_cast<const char*>(points.data()), points.size_bytes()));
        return Add(std::string_view(reinterpret_cast<const char*>(triangles.data()), triangles.size_bytes()));
    }
    Ingredients& Add(std::string_view bytes) {
        // The order of the calls is part of the key.
        m_key += std::to_string(std::hash<std::string_view>()(bytes)) + ' ' + std::to_string(bytes.size()) + '\n';
        return *this;
    }
    const std::string& Key() const { return m_key; }

private:
    std::string m_key;
};

/// The last results of something slow. Who goes back in a workflow and on again waits only for what has changed.
template <class T>
class RecentResults {
public:
    explicit RecentResults(std::size_t most) : m_most(most) {}

    /// Results are shared: only read them.
    template <class Make>
    Result<std::shared_ptr<const T>> Get(const Ingredients& from, Make&& make) {
        {
            const std::lock_guard lock(m_mutex);
            for (auto one = m_results.begin(); one != m_results.end(); ++one)
                if (one->first == from.Key()) {
                    // Puts the hit in front, so the least recently used goes first: with room for
                    // two, asking for A, B, A, C drops B.
                    m_results.splice(m_results.begin(), m_results, one);
                    return one->second;
                }
        }
        // Runs without the lock, so that other lookups needn't wait. Failures aren't kept.
        Result<T> made = make();
        if (!made) return tl::unexpected(made.error());
        const auto result = std::make_shared<const T>(std::move(*made));
        const std::lock_guard lock(m_mutex);
        m_results.emplace_front(from.Key(), result);
        if (m_results.size() > m_most) m_results.pop_back();
        return result;
    }

private:
    std::size_t m_most;
    std::mutex m_mutex;
    std::list<std::pair<std::string, std::shared_ptr<const T>>> m_results;
};
