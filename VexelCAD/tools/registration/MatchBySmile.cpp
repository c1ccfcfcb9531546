/*
 * Computes the matrix that lays a photograph before a scan of teeth, and the line on the picture
 * around what the scan shows. A picture from the front goes through Find for face and lips, then
 * OnFace and OnScan describe the same place on the picture and on the scan. One from above goes
 * through MatchFromAbove, which gets both from the row of teeth. OnPicture turns pixels into
 * places in the world, and Lead makes the matrix out of two frames. A failed step hands its error
 * on before `move` is written.
 */
#include "VexelCAD/tools/registration/MatchBySmile.h"

#include <vtkImageData.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "ai/photos/ArchOnPhoto.h"
#include "ai/photos/xMouthSegmentation.h"
#include "ai/scans/LookAtScan.h"

using ml::vec3d;
using ml::vec3f;

namespace {

ai::Photo PhotoOf(vtkImageData& image) {
    const int* const size = image.GetDimensions();
    const int channels = image.GetNumberOfScalarComponents();
    ai::Photo photo{size[0], size[1], {}};
    photo.rgb.reserve(std::size_t(size[0]) * std::size_t(size[1]) * 3);
    // VTK stores the lowest row first, while the photo is filled from the top; OnPicture counts y
    // downwards to match. Missing channels repeat the last one, so a grey value of 90 becomes 90,
    // 90, 90.
    for (int y = size[1] - 1; y >= 0; --y)
        for (int x = 0; x < size[0]; ++x)
            for (int c = 0; c < 3; ++c)
                photo.rgb.push_back(
                    static_cast<std::uint8_t>(image.GetScalarComponentAsDouble(x, y, 0, std::min(c, channels - 1))));
    return photo;
}

struct Smile {
    ai::Photo photo;
    ai::FacePoints face;
    std::vector<ai::PhotoPoint> lips;
};

Result<Smile> Find(const xMeshLabel& picture) {
    if (!picture.GetTextureImage()) return Fail(Failure::Kind::BadInput, "The picture holds no photograph.");
    Smile smile{PhotoOf(*picture.GetTextureImage()), {}, {}};
    // The face comes first because the search for the mouth needs its points.
    const auto face = xFaceDetection::Detection(smile.photo);
    if (!face) return tl::unexpected(face.error());
    auto lips = xMouthSegmentation::Segmentation(smile.photo, *face);
    if (!lips) return tl::unexpected(lips.error());
    smile.face = *face;
    smile.lips = std::move(*lips);
    return smile;
}

/// Places on the picture in the world.
class OnPicture {
public:
    OnPicture(const xMeshLabel& picture, const ai::Photo& photo) : m_plane(picture), m_photo(photo) {}
    vec3d operator()(const ai::PhotoPoint& p) const {
        // Pixels become a share of the plane, measured from its middle. In a photo 4000 pixels
        // wide on a plane of 200 mm, p.x = 3000 gives (0.75 - 0.5) * 200 = 50 mm to the right. y
        // is turned round, as it grows downwards in the photo.
        return m_plane.middle + m_plane.right * ((p.x / m_photo.width - .5) * m_plane.width) +
               m_plane.up * ((.5 - p.y / m_photo.height) * m_plane.height);
    }
    const vec3d& Front() const { return m_plane.front; }
    std::vector<vec3f> Line(const xMeshLabel& picture, const std::vector<ai::PhotoPoint>& points) const {
        std::vector<vec3f> line;
        for (const ai::PhotoPoint& point : points) {
            vec3d place = (*this)(point);
            // Back into the picture's own frame, so that the line still fits after the picture has
            // been moved.
            picture.GetInverseTransform()->TransformPoint(place.data(), place.data());
            line.emplace_back(place);
        }
        return line;
    }

private:
    const PicturePlane m_plane;
    // Not a copy: the photo has to outlive this object.
    const ai::Photo& m_photo;
};

/// A place with its directions and how large a mm is there.
struct Pose {
    ml::frame frame;  ///< x to the patient's left, y up, z to the viewer
    double size = 1;
};

/// At the edge of the upper front teeth. Also tells how far the head is turned to the patient's left, in radians.
std::pair<Pose, double> OnFace(const Smile& smile, const OnPicture& at) {
    constexpr int rightEye = 36, leftEye = 45, noseTip = 30, upperLip = 62, lowerLip = 66;
    constexpr double eyes = 88, nose = 40,
                     edge = .85;  // mm between the outer corners, and before them; from lip to lip
    const auto place = [&](int i) { return at(smile.face[std::size_t(i)]); };
    const vec3d way = place(leftEye) - place(rightEye), x = normalized(way), y = cross(at.Front(), x);
    // The sine of the turn: how far the tip of the nose lies beside the middle of the eyes, in mm,
    // over how far it stands out. 10 mm aside gives 10 / 40 = 0.25, a turn of about 0.253 or 14.5
    // degrees.
    const double aside = dot(place(noseTip) - (place(leftEye) + place(rightEye)) / 2, x) / length(way) * eyes / nose;
    // The limit keeps the turn below about 45 degrees, so asin gets a valid value and the cosine
    // below stays well above zero.
    const double turn = std::asin(std::clamp(aside, -.7, .7));
    const vec3d teeth = place(upperLip) * (1 - edge) + place(lowerLip) * edge;
    // A turned head shows its eyes closer together, so the expected 88 mm shrink by the cosine
    // before they are compared. Eyes 44 apart on a head that looks straight ahead give a size of
    // 0.5.
    return {{{teeth, x, y, at.Front()}, length(way) / (eyes * std::cos(turn))}, turn};
}

/// The same place on a scan, as it is seen by whoever looks at a head that is turned so.
ml::frame OnScan(const ai::ScanSight& sight, bool isUpper, double turn) {
    // `up` of the sight is reversed for an upper jaw, so that y points up in the patient for both
    // jaws.
    const vec3d y = normalized(isUpper ? -sight.pose.up : sight.pose.up);
    // Takes out the part along y, which leaves the front at right angles to it.
    const vec3d front = normalized(sight.pose.front - y * dot(sight.pose.front, y));
    vec3d middle;
    const auto fromMiddle = [](const ai::ScanSight::Tooth& tooth) { return std::abs(tooth.place - 7.5); };
    // Needs at least one tooth. Those about as near to 7.5 as the nearest are averaged: places 7
    // and 8 are both 0.5 away and count together, and if one is missing the other counts alone.
    const double nearest = fromMiddle(*std::ranges::min_element(sight.teeth, {}, fromMiddle));
    int count = 0;
    for (const ai::ScanSight::Tooth& tooth : sight.teeth)
        if (fromMiddle(tooth) < nearest + .1) middle += vec3d(tooth.middle), ++count;
    // The viewer of a head turned to its left stands towards its right, hence the opposite sign.
    const vec3d z = ml::turned(front, y, -turn);
    return {middle / count, cross(y, z), y, z};
}

/// Axis by axis from one frame into the other.
void Lead(const Pose& from, const ml::frame& to, vtkMatrix4x4* move) {
    // Each column is where one axis of the world goes: split along the axes of `from`, put
    // together again along those of `to`, and scaled. A size of 0.5 doubles the picture.
    for (int column = 0; column < 3; ++column) {
        vec3d axis;
        axis[std::size_t(column)] = 1 / from.size;
        const vec3d moved =
            to.x * dot(axis, from.frame.x) + to.y * dot(axis, from.frame.y) + to.z * dot(axis, from.frame.z);
        for (int row = 0; row < 3; ++row) move->SetElement(row, column, moved[std::size_t(row)]);
    }
    // Needs the columns above to be set already. The translation is what remains so that the
    // origin of `from` lands on that of `to`. The last row isn't written, so `move` must come in
    // with 0, 0, 0, 1 there.
    for (int row = 0; row < 3; ++row) {
        double rest = to.origin[std::size_t(row)];
        for (int i = 0; i < 3; ++i) rest -= move->GetElement(row, i) * from.frame.origin[std::size_t(i)];
        move->SetElement(row, 3, rest);
    }
}

Result<std::vector<vec3f>> MatchFromAbove(const xMeshLabel& picture, const ai::ScanSight& sight, vtkMatrix4x4* move,
                                          Job& job) {
    const ai::Photo photo = PhotoOf(*picture.GetTextureImage());
    const auto arch = FindArchOnPhoto(photo, sight, job);
    if (!arch) return tl::unexpected(arch.error());
    const OnPicture at(picture, photo);
    // A step in pixels as a vector in the world. Since y grows downwards in the photo, a turn of 0
    // makes right the step (1, 0) and up the step (0, -1).
    const auto way = [&](double x, double y) { return at({arch->at.x + x, arch->at.y + y}) - at(arch->at); };
    const vec3d right = way(std::cos(arch->turn), std::sin(arch->turn)),
                up = way(std::sin(arch->turn), -std::cos(arch->turn));
    // One pixel's length in the world times the pixels of a mm gives the size that Lead divides
    // by.
    Lead({{at(arch->at), normalized(right), normalized(up), at.Front()}, length(right) * arch->pixels}, arch->scan,
         move);
    return at.Line(picture, arch->around);
}

}  // namespace

Result<std::vector<vec3f>> FindSmilingLips(const xMeshLabel& picture) {
    const auto smile = Find(picture);
    if (!smile) return tl::unexpected(smile.error());
    return OnPicture(picture, smile->photo).Line(picture, smile->lips);
}

Result<std::vector<vec3f>> MatchBySmile(const xMeshLabel& picture, const xMeshLabel& scan, vtkMatrix4x4* move,
                                        Job& job) {
    const bool fromAbove = picture.GetType() == TCADObjectType::TopPicture;
    // From above no face is looked for. The empty Smile counts as a success and passes the check
    // below.
    const auto smile = fromAbove ? Result<Smile>() : Find(picture);
    if (!smile) return tl::unexpected(smile.error());
    const xPolyDataPtr mesh = MakePolyData();
    scan.GetTransformedMesh(mesh.get());
    const auto sight = LookAtScan({mesh->Points(), mesh->Triangles()}, ai::Models::OfProgram(), job);
    if (!sight) return tl::unexpected(sight.error());
    // Has to leave before OnPicture is made, because the smile's photo is empty here and its width
    // and height are divisors.
    if (fromAbove) return MatchFromAbove(picture, *sight, move, job);
    const OnPicture at(picture, smile->photo);
    const auto [from, turn] = OnFace(*smile, at);
    Lead(from, OnScan(*sight, scan.GetMaxilla(), turn), move);
    return at.Line(picture, smile->lips);
}
