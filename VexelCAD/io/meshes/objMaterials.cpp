/*
 * Collects how the used materials of a model look. Libraries give each material a picture, while a
 * colour can come from the material's name. Pictures are loaded once, brought to one size and laid
 * side by side in an atlas, and PlaceInAtlas maps a texture's first coordinate to its strip there.
 * Both rely on the common size that the constructor sets up.
 */
#include "VexelCAD/io/meshes/objMaterials.h"

#include <QFile>
#include <QPainter>
#include <QRegularExpression>

#include "VexelCAD/io/meshes/textures.h"
#include "VexelCAD/io/stl/TextCursor.h"

namespace xFileUtils::obj {
namespace {

/// The name of the picture on each material.
void ReadLibrary(const QString& path, std::map<std::string, QString>& pictures) {
    // A library that can't be opened is skipped, so its materials simply have no picture. All
    // libraries fill the same map, where a later entry for a material replaces an earlier one.
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return;
    const QByteArray text = file.readAll();
    std::string material;
    for (TextCursor line({text.data(), static_cast<std::size_t>(text.size())}); !line.AtEnd(); line.SkipLine()) {
        const std::string_view word = line.Word();
        if (word != "newmtl" && word != "map_Kd") continue;
        TextCursor value = line;
        const std::string_view rest = value.Rest();
        if (word == "newmtl")
            material = rest;
        else
            pictures[material] = QString::fromUtf8(rest.data(), static_cast<int>(rest.size()));
    }
}

// Takes names such as "255, 128, 0". A fourth number is allowed and has to be at most 255 as well,
// but is dropped. "300,0,0" gives no colour.
std::optional<std::array<unsigned char, 3>> ColorInName(const std::string& name) {
    static const QRegularExpression pattern(
        R"(^\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(\d{1,3})(?:\s*,\s*(\d{1,3}))?\s*$)");
    const QRegularExpressionMatch match = pattern.match(QString::fromStdString(name));
    if (!match.hasMatch()) return {};
    std::array<unsigned char, 3> color{};
    for (int i = 1; i <= match.lastCapturedIndex(); ++i) {
        const int value = match.captured(i).toInt();
        if (value > 255) return {};
        if (i <= 3) color[static_cast<std::size_t>(i - 1)] = static_cast<unsigned char>(value);
    }
    return color;
}

}  // namespace

Materials::Materials(const std::vector<std::string>& libraries, const std::vector<std::string>& used,
                     const QString& folder) {
    std::map<std::string, QString> pictures;
    for (const std::string& library : libraries)
        ReadLibrary(folder + "/" + FindMostSimilarFile(QString::fromStdString(library), folder), pictures);
    std::map<QString, int> known;
    QSize size(0, 0);
    for (const std::string& material : used) {
        Look& look = m_looks[material];
        look.color = ColorInName(material);
        m_hasColors = m_hasColors || look.color;
        if (pictures[material].isEmpty()) continue;
        const QString name = FindMostSimilarFile(pictures[material], folder);
        // Materials that share a picture share its texture. The -1 stays when the picture can't be
        // read, so it isn't tried again and those materials count as untextured.
        const auto [entry, isNew] = known.try_emplace(name, -1);
        if (const QImage picture = isNew ? ReadPicture(folder + "/" + name) : QImage(); !picture.isNull()) {
            entry->second = static_cast<int>(m_textures.size());
            m_textures.push_back(picture);
            size = size.expandedTo(picture.size());
        }
        look.texture = entry->second;
    }
    // Wider pictures don't fit on graphics cards.
    constexpr int kWidest = 16384;
    const int count = std::max(1, static_cast<int>(m_textures.size()));
    // Each picture gets an equal share of the width. Four of 8192 x 8192 would be 32768 wide, so
    // each has to fit into 4096 and becomes 4096 x 4096.
    if (size.width() * count > kWidest) size.scale(kWidest / count, kWidest, Qt::KeepAspectRatio);
    // Stretching does no harm to the mapping, as texture coordinates are fractions of the
    // picture's size.
    for (QImage& texture : m_textures)
        if (texture.size() != size) texture = texture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

Look Materials::Of(const std::string& material) const {
    const auto found = m_looks.find(material);
    return found == m_looks.end() ? Look() : found->second;
}

vtkSmartPointer<vtkImageData> Materials::Atlas() const {
    // A single texture needs no atlas, and PlaceInAtlas leaves its coordinates alone to match.
    if (m_textures.size() < 2) return m_textures.empty() ? nullptr : ToImageData(m_textures[0]);
    const int width = m_textures[0].width();
    QImage atlas(width * static_cast<int>(m_textures.size()), m_textures[0].height(), QImage::Format_RGBA8888);
    atlas.fill(Qt::transparent);
    QPainter painter(&atlas);
    for (std::size_t i = 0; i < m_textures.size(); ++i)
        painter.drawImage(width * static_cast<int>(i), 0, m_textures[i]);
    // The painter has to let go of the image before it is read.
    painter.end();
    return ToImageData(atlas);
}

float Materials::PlaceInAtlas(float u, int texture) const {
    if (m_textures.size() < 2 || texture < 0) return u;
    const auto width = static_cast<float>(m_textures[0].width()), all = width * static_cast<float>(m_textures.size());
    const float start = static_cast<float>(texture) * width;
    // The end is the strip's last pixel and not the start of the next strip. With two textures 100
    // wide, the first covers 0 to 99/199, about 0.497, and the second 0.5 to 1, so u = 1 in the
    // first stays short of its neighbour.
    const float first = start / all, last = (start + width - 1) / (all - 1);
    return first + (last - first) * u;
}

}  // namespace xFileUtils::obj
