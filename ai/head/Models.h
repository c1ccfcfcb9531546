#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <mutex>
#include <vector>

#include "ai/runtime/Model.h"

namespace ai {

/// The trained networks that the program knows.
enum class Network {
    Head,  ///< tissues of a whole head, in voxels of 1.2 mm
    Jaws,  ///< the same tissues of the jaws, in voxels of 0.4 to 0.5 mm
    Scan,  ///< the places of teeth on a scanned jaw, seen from above
};
inline constexpr int kNetworks = 3;

/// Loads each network when it is needed; all who need it at the same time share it. That takes a tenth of a second,
/// while one that was run keeps some hundred megabytes.
class Models {
public:
    /// Looks for each file in these folders, the first one first. The program's own are below its resources; one in the
    /// folder of CAD assets replaces it.
    explicit Models(std::vector<std::filesystem::path> folders) : m_folders(std::move(folders)) {}
    static const Models& OfProgram();

    /// NotFound if there is no file or no runtime; BadFile if it is no model, or one for other work.
    Result<std::shared_ptr<const Model>> Get(Network network) const;

private:
    std::vector<std::filesystem::path> m_folders;
    mutable std::mutex m_mutex;
    mutable std::array<std::weak_ptr<const Model>, kNetworks> m_loaded;
};

}  // namespace ai
