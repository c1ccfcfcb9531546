/*
 * Finds model files, loads them when they are first asked for and shares them among their users.
 * OfProgram keeps one Models for each asset folder; Get searches its folders in order and checks
 * the ports of what it loads against the table in About.
 */
#include "ai/head/Models.h"

#include <QCoreApplication>
#include <map>

#include "foundation/paths/folders.h"

namespace ai {
namespace {

using Shape = std::vector<std::int64_t>;

struct Known {
    const char* file;
    Shape input, output;
};

const Known& About(Network network) {
    // Indexed by the value of Network, so the order must follow that enum.
    static const Known all[kNetworks] = {
        {"head.onnx", {1, 1, 128, 128, 128}, {1, 6, 128, 128, 128}},
        {"jaws.onnx", {1, 1, 128, 128, 128}, {1, 6, 128, 128, 128}},
        {"scan.onnx", {1, 2, 224, 224}, {1, 17, 112, 112}},
    };
    return all[static_cast<int>(network)];
}

/// Models may leave sizes open; what comes out is checked again after each run.
bool Fits(const std::vector<Model::Port>& ports, const Shape& shape) {
    return ports.size() == 1 && std::equal(shape.begin(), shape.end(), ports[0].shape.begin(), ports[0].shape.end(),
                                           [](auto wanted, auto has) { return has == wanted || has < 0; });
}

}  // namespace

const Models& Models::OfProgram() {
    // The user can choose another folder of CAD assets while the program runs.
    static std::mutex mutex;
    // A std::map doesn't move its entries, so references handed out stay valid when another folder
    // is added.
    static std::map<std::filesystem::path, const Models> all;
    using Folders = std::vector<std::filesystem::path>;
    const std::filesystem::path assets = std::filesystem::path(getCADAssetDir()) / "models";
    const std::lock_guard lock(mutex);
    const Folders folders{assets, (QCoreApplication::applicationDirPath() + "/../Resources/models").toStdString()};
    return all.try_emplace(assets, folders).first->second;
}

Result<std::shared_ptr<const Model>> Models::Get(Network network) const {
    // Held while loading too, so two threads that want the same network don't load it twice.
    const std::lock_guard lock(m_mutex);
    // Held weakly: a model is freed when its last user lets go, and the next call loads it again.
    std::weak_ptr<const Model>& loaded = m_loaded[static_cast<int>(network)];
    if (auto shared = loaded.lock()) return shared;
    const Known& known = About(network);
    std::filesystem::path file;
    for (const std::filesystem::path& folder : m_folders) {
        std::error_code ignored;
        // Enciphered ones have a name of their own.
        file = std::filesystem::path(folder / known.file).replace_extension(".xai");
        if (std::filesystem::exists(file, ignored)) break;
        file = folder / known.file;
        if (std::filesystem::exists(file, ignored)) break;
    }
    // If no folder has the file, this is the last path tried.
    auto model = Model::Load(file);
    if (!model) return model;
    if (!Fits((*model)->Inputs(), known.input) || !Fits((*model)->Outputs(), known.output))
        return Fail(Failure::Kind::BadFile, "A model for other work: " + file.string());
    loaded = *model;
    return model;
}

}  // namespace ai
