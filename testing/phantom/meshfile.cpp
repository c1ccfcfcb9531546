/*
 * Turns a mesh into the bytes of an STL, PLY or OBJ file and puts them on disk. Write picks the
 * format from the path's ending, one builder makes the whole file in memory, and Save stores it.
 * Colours and texture coordinates go in only when there is one for each point. An OBJ with texture
 * also gets a material file and a picture, which SaveTexture paints with TextureColour.
 */
#include <QImage>
#include <cmath>
#include <fstream>
#include <sstream>

#include "testing/phantom/mesh.h"

namespace phantom {
namespace {

// Copies the value's memory in the machine's own byte order. The PLY header promises little-endian
// numbers, so the machine has to be little-endian, and T must have no padding.
template <class T>
void Put(std::string& out, const T& value) {
    out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// After a head of 84 bytes each triangle takes 50: four vectors of 12 and two bytes of zero. Two
// triangles make 184 bytes.
std::string Stl(const Mesh& mesh) {
    std::string out(80, ' ');
    Put(out, static_cast<std::uint32_t>(mesh.triangles.size()));
    for (const auto& t : mesh.triangles) {
        const auto &a = mesh.points[t[0]], &b = mesh.points[t[1]], &c = mesh.points[t[2]];
        std::array<float, 3> u, v, n;
        for (int i = 0; i < 3; ++i) u[i] = b[i] - a[i], v[i] = c[i] - a[i];
        for (int i = 0; i < 3; ++i) n[i] = u[(i + 1) % 3] * v[(i + 2) % 3] - u[(i + 2) % 3] * v[(i + 1) % 3];
        const float length = std::sqrt(n[0] * n[0] + n[1] * n[1] + n[2] * n[2]);
        // A triangle without area has no direction; it gets a zero normal instead of a division by
        // zero.
        for (float& x : n) x = length > 0 ? x / length : 0;
        for (const auto& p : {n, a, b, c}) Put(out, p);
        Put(out, std::uint16_t{0});
    }
    return out;
}

std::string Ply(const Mesh& mesh) {
    std::ostringstream head;
    head << "ply\nformat binary_little_endian 1.0\nelement vertex " << mesh.points.size()
         << "\nproperty float x\nproperty float y\nproperty float z\n";
    // One flag steers both the header and the loop below, since a reader finds its place by the
    // declared sizes: 15 bytes a point with colours, 12 without.
    const bool coloured = mesh.colours.size() == mesh.points.size();
    if (coloured) head << "property uchar red\nproperty uchar green\nproperty uchar blue\n";
    head << "element face " << mesh.triangles.size() << "\nproperty list uchar int vertex_indices\nend_header\n";
    std::string out = head.str();
    for (std::size_t i = 0; i < mesh.points.size(); ++i) {
        Put(out, mesh.points[i]);
        if (coloured) Put(out, mesh.colours[i]);
    }
    for (const auto& t : mesh.triangles) {
        out += '\3';
        Put(out, t);
    }
    return out;
}

std::string Obj(const Mesh& mesh, const std::string& name) {
    std::string out;
    char line[128];
    const bool textured = mesh.texture.size() == mesh.points.size();
    if (textured) out += "mtllib " + name + ".mtl\nusemtl scan\n";
    for (const auto& p : mesh.points)
        out.append(line, std::snprintf(line, sizeof line, "v %.5f %.5f %.5f\n", p[0], p[1], p[2]));
    if (textured)
        for (const auto& t : mesh.texture)
            out.append(line, std::snprintf(line, sizeof line, "vt %.4f %.4f\n", t[0], t[1]));
    for (const auto& t : mesh.triangles) {
        // OBJ counts from 1. Points and texture coordinates are written in the same order, so one
        // number serves for both.
        const unsigned a = t[0] + 1, b = t[1] + 1, c = t[2] + 1;
        out.append(line, textured ? std::snprintf(line, sizeof line, "f %u/%u %u/%u %u/%u\n", a, a, b, b, c, c)
                                  : std::snprintf(line, sizeof line, "f %u %u %u\n", a, b, c));
    }
    return out;
}

bool Save(const std::filesystem::path& path, const std::string& bytes) {
    std::ofstream file(path, std::ios::binary);
    file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    // Flushing first brings errors of the buffered bytes to light. If the file didn't open, the
    // stream has failed already and this is false too.
    return static_cast<bool>(file.flush());
}

bool SaveTexture(const std::filesystem::path& path) {
    constexpr int size = 64;
    QImage image(size, size, QImage::Format_RGB888);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Dividing by 63 lets the outer pixels hit 0 and 1 exactly. Row 0 is the top of the
            // picture, where v is 1, hence the flip.
            const auto c = TextureColour(x / (size - 1.f), 1 - y / (size - 1.f));
            image.setPixel(x, y, qRgb(c[0], c[1], c[2]));
        }
    return image.save(QString::fromStdString(path.string()), "PNG");
}

}  // namespace

std::array<std::uint8_t, 3> TextureColour(float u, float v) {
    constexpr float gum[3] = {214, 120, 118}, tooth[3] = {236, 224, 200};
    std::array<std::uint8_t, 3> colour;
    // u blends gum into tooth and v scales the brightness from .88 to 1.08. With u = 0 and v = .5,
    // red is 214 * .98 = 209.72, stored as 209.
    for (int i = 0; i < 3; ++i)
        colour[i] =
            static_cast<std::uint8_t>(std::clamp((gum[i] + (tooth[i] - gum[i]) * u) * (.88f + .2f * v), 0.f, 255.f));
    return colour;
}

Status Write(const Mesh& mesh, const std::filesystem::path& path) {
    const std::string ending = path.extension().string(), name = path.stem().string();
    bool done = false;
    if (ending == ".stl") {
        done = Save(path, Stl(mesh));
    } else if (ending == ".ply") {
        done = Save(path, Ply(mesh));
    } else if (ending == ".obj") {
        done = Save(path, Obj(mesh, name));
        // The same condition as in Obj, which names the material file only then. The chain stops
        // at the first failure, and files written before it stay.
        if (mesh.texture.size() == mesh.points.size())
            done = done &&
                   Save(std::filesystem::path(path).replace_extension(".mtl"),
                        "newmtl scan\nKa 1 1 1\nKd 1 1 1\nmap_Kd " + name + ".png\n") &&
                   SaveTexture(std::filesystem::path(path).replace_extension(".png"));
    } else {
        return Fail(Failure::Kind::BadInput, "Unknown mesh format: " + ending);
    }
    if (!done) return Fail(Failure::Kind::Io, "Can't write " + path.string());
    return {};
}

}  // namespace phantom
