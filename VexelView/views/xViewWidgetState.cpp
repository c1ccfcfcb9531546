/*
 * Writes a view's state and pictures to a document, reads bookmarks back, and looks up values in
 * the current slice. Bookmarks hold plane, filter and window; loading one hands them to the
 * virtual setters, which do nothing in the base. A report entry holds either a finished image or
 * the slice's raw values, and SaveProviderToXML adds the geometry to both. UpdateSliceData is the
 * common source of slices, and a null from it leads to a captured frame or a fallback value.
 */
#include <QImage>
#include <algorithm>

#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/views/xViewWidgetBase.h"

// Bookmarks.

void TViewWidgetState::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    // Width comes first and level second, against the order in the tag's name; LoadFromXML unpacks
    // them the same way.
    const double window[2] = {WindowWidth, WindowLevel};
    document.SetData(prefix + "STATEID", StateId);
    document.SetVector(prefix + "ORIGIN", Plane.Origin.v, 3);
    document.SetVector(prefix + "Z_AXIS", Plane.Normal.v, 3);
    document.SetVector(prefix + "Y_AXIS", Plane.ViewUp.v, 3);
    document.SetVector(prefix + "X_AXIS", Plane.Tangent.v, 3);
    document.SetVector(prefix + "WINDOW_LEVEL_WIDTH", window, 2);
    // Stored as a number, so the enumerators of TFilterMode must keep their values for saved
    // projects to load. Report entries store a name instead.
    document.SetData(prefix + "FILTER_TYPE", static_cast<int>(FilterMode));
    document.SetData(prefix + "MIP_THICKENSS", Thickness);
}

void TViewWidgetState::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    double window[2] = {0, 0};
    int mode = 0;
    document.GetData(prefix + "STATEID", StateId);
    document.GetVector(prefix + "ORIGIN", Plane.Origin.v, 3);
    document.GetVector(prefix + "Z_AXIS", Plane.Normal.v, 3);
    document.GetVector(prefix + "Y_AXIS", Plane.ViewUp.v, 3);
    document.GetVector(prefix + "X_AXIS", Plane.Tangent.v, 3);
    document.GetVector(prefix + "WINDOW_LEVEL_WIDTH", window, 2);
    document.GetData(prefix + "FILTER_TYPE", mode);
    document.GetData(prefix + "MIP_THICKENSS", Thickness);
    FilterMode = static_cast<TFilterMode>(mode);
    WindowWidth = window[0], WindowLevel = window[1];
}

void xViewWidgetBase::SaveBookmark(int id) {
    // The values follow the order of the struct's fields; the two zeros are filled in by
    // GetScalarRange on the next line.
    TViewWidgetState state{id, GetWidgetPlane(), GetFilterMode(), GetFilterThickness(), 0, 0};
    GetScalarRange(state.WindowWidth, state.WindowLevel);
    // An id that is there already isn't replaced, and lookups find the earliest entry with it.
    m_bookmarks.append(state);
}

// Returns the size of the list, not -1, for an unknown id; callers must compare before they index.
int xViewWidgetBase::GetBookmarkIndex(int id) const {
    const auto found =
        std::find_if(m_bookmarks.begin(), m_bookmarks.end(), [id](const auto& state) { return state.StateId == id; });
    return int(found - m_bookmarks.begin());
}

void xViewWidgetBase::LoadBookmark(int id) {
    const int index = GetBookmarkIndex(id);
    if (index == m_bookmarks.size()) return;
    // A copy, so that the setters get the same values even if the list changes meanwhile.
    const TViewWidgetState state = m_bookmarks[index];
    SetWidgetPosition3D(state.Plane);
    SetFilterMode(state.FilterMode, state.Thickness);
    SetScalarRange(state.WindowWidth, state.WindowLevel);
}

void xViewWidgetBase::DeleteBookmark(int id) {
    const int index = GetBookmarkIndex(id);
    if (index < m_bookmarks.size()) m_bookmarks.removeAt(index);
}

void xViewWidgetBase::SaveBookmarksToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    const QString base = prefix + "VIEW_WIDGET::";
    document.SetData(base + "BOOKMARKS_COUNT", int(m_bookmarks.size()));
    for (int i = 0; i < m_bookmarks.size(); ++i) {
        // Keys count positions in the list, not ids: the first entry's id goes to
        // BOOKMARK_0::STATEID below the base.
        m_bookmarks[i].SaveToXML(document, base + QStringLiteral("BOOKMARK_%1::").arg(i));
    }
}

// Adds to the bookmarks that are already there; call DeleteAllBookmarks first to replace them.
void xViewWidgetBase::LoadBookmarksFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    const QString base = prefix + "VIEW_WIDGET::";
    int count = 0;
    document.GetData(base + "BOOKMARKS_COUNT", count);
    for (int i = 0; i < count; ++i) {
        const QString key = base + QStringLiteral("BOOKMARK_%1::").arg(i);
        if (!document.TagExists(key + "STATEID")) break;  // the count is larger than what is there
        TViewWidgetState state{};
        state.Plane = {{}, {}, {}, {}};
        state.LoadFromXML(document, key);
        m_bookmarks.append(state);
    }
}

// Pictures for reports.

void xViewWidgetBase::GetScalarRange(double& window, double& level) const {
    // A default that spans the values 0 to 4000, for views that don't override it.
    window = 4000, level = 2000;
}

QImage xViewWidgetBase::CaptureImage() {
    Refresh();
    // The deep copy keeps the caller's picture apart from later repaints.
    return Frame().copy();
}

void xViewWidgetBase::SaveProviderToXML(xVarororAzerudiDocument& document, const QString& prefix) {
    const ViewPlane plane = GetWidgetPlane();
    const SliceData* const slice = UpdateSliceData();
    const double origin[3] = {slice ? slice->OriginX : 0, slice ? slice->OriginY : 0, 0};
    // Without a slice the dimensions are those of the display. Callers that store an image write
    // IMAGE_DIMENSION again afterwards.
    const int dims[2] = {slice ? slice->Width : DisplaySize().width(), slice ? slice->Height : DisplaySize().height()};
    double window, level;
    GetScalarRange(window, level);
    // A slice has square pixels of one volume unit, whatever the voxels are like.
    const double pixel = m_volume ? m_volume->GetDataSpacing() : 0;
    const double size[3] = {pixel, pixel, pixel};
    if (m_volume) document.SetVector(prefix + "PIXEL_SIZE", size, 3);
    document.SetVector(prefix + "IMAGE_ORIGIN_3D", plane.Origin.v, 3);
    document.SetVector(prefix + "IMAGE_ORIGIN_2D", origin, 3);
    document.SetVector(prefix + "IMAGE_DIMENSION", dims, 2);
    document.SetVector(prefix + "Z_AXIS", plane.Normal.v, 3);
    document.SetVector(prefix + "Y_AXIS", plane.ViewUp.v, 3);
    document.SetVector(prefix + "X_AXIS", plane.Tangent.v, 3);
    document.SetData(prefix + "WINDOW_LEVEL", level);
    document.SetData(prefix + "WINDOW_WIDTH", window);
    document.SetData(prefix + "DISTANCE_FROM_START", DistanceFromOrigin);
    document.SetData(prefix + "FILTER_TYPE", GetStringFromFilterMode(m_filterMode));
    document.SetData(prefix + "MIP_THICKENSS", GetFilterThickness());
}

QString xViewWidgetBase::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) {
    int count = 0;
    // The old count is the new entry's index: with 2 pictures stored, this one becomes IMAGE_2 and
    // the count 3.
    document.GetData(prefix + "IMAGE_COUNT", count);
    document.SetData(prefix + "IMAGE_COUNT", count + 1);
    const QString entry = prefix + QStringLiteral("IMAGE_%1::").arg(count);

    // Padding to four characters makes the indexing by side below valid for shorter labels.
    const QString labels = GetOrientationLabels().leftJustified(4);
    document.SetData(entry + "AXIS_LABELS", labels);
    document.SetData(entry + "IMAGE_TYPE", GetStringFromImageType(m_imageType));
    document.SetData(entry + "IS_STACK", int(m_stackImage));
    document.SetData(entry + "FILTER_TYPE", GetStringFromFilterMode(m_filterMode));
    document.SetData(entry + "IMAGE_REFERENCES::REFERENCE_COUNT", 0);

    // 3-D views skip the slice; they and views without one are stored as a captured frame.
    const SliceData* const slice = m_imageType == TImageType::View3D ? nullptr : UpdateSliceData();
    if (!slice) {
        const QImage image = CaptureImage();
        const int dims[2] = {image.width(), image.height()};
        document.SetImage(entry + "QIMAGE", &image);
        SaveProviderToXML(document, entry);
        // Comes after SaveProviderToXML, which sets the same tag from the display or slice, so
        // that the size of the stored image is the last one written.
        document.SetVector(entry + "IMAGE_DIMENSION", dims, 2);
        return entry;
    }
    const char* const sides[] = {"TOP_LABEL", "BOTTOM_LABEL", "LEFT_LABEL", "RIGHT_LABEL"};
    for (int i = 0; i < 4; ++i) document.SetData(entry + "AXIS_LABELS::" + sides[i], QString(labels[i]));
    if (m_stackImage && m_imageType == TImageType::CrossSection) {
        // The report's rectangle lies around the plane's origin, wherever the slice begins.
        const QRect part = m_reportRect.translated(int(-slice->OriginX) - m_reportRect.width() / 2,
                                                   int(-slice->OriginY) - m_reportRect.height() / 2);
        // Where the part reaches beyond the slice, QImage fills with black, so the picture keeps
        // the size of the report's rectangle.
        const QImage image = GetMPRImage(*slice).copy(part);
        const int dims[2] = {image.width(), image.height()};
        document.SetImage(entry + "QIMAGE", &image);
        SaveProviderToXML(document, entry);
        document.SetVector(entry + "IMAGE_DIMENSION", dims, 2);
        return entry;
    }
    // The values go out before window and level are applied; SaveProviderToXML adds those, and the
    // dimensions needed to split the values into rows.
    document.SetData(entry + "RAW_DATA", reinterpret_cast<const char*>(slice->Values.data()),
                     int(slice->Values.size() * sizeof(short)), nullptr, DataInliningMode::Default);
    SaveProviderToXML(document, entry);
    return entry;
}

QImage xViewWidgetBase::GetMPRImage(const SliceData& slice) const {
    double window, level;
    GetScalarRange(window, level);
    const int lo = int(level - window / 2), hi = int(level + window / 2);
    QImage image(slice.Width, slice.Height, QImage::Format_RGB32);
    for (int y = 0; y < slice.Height; ++y) {
        auto* const row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < slice.Width; ++x) {
            const int v = slice.Values[std::size_t(y) * slice.Width + x];
            // With window 4000 and level 2000 the limits are 0 and 4000, and a value of 1000 gives
            // 1000 * 255 / 4000 = 63. The floor of 1 avoids dividing by zero for an empty window.
            const int grey = v < lo ? 0 : v > hi ? 255 : int((v - lo) * 255 / std::max(1.0, window));
            row[x] = qRgb(grey, grey, grey);
        }
    }
    return image;
}

void xViewWidgetBase::Convert3D_2D(const VolumePoint& world, double& x, double& y) {
    const SliceData* const slice = UpdateSliceData();
    const VolumeVector d = world - GetWidgetOrigin();
    // One pixel is one volume unit, so distances along the axes are pixels once the slice's start
    // is taken off: 30 units along the tangent with an OriginX of -100 give x = 130. The result
    // isn't clamped and may lie outside the slice.
    x = views::Dot(d, GetWidgetTangent()) - (slice ? slice->OriginX : 0);
    y = views::Dot(d, GetWidgetViewUp()) - (slice ? slice->OriginY : 0);
}

double xViewWidgetBase::GetIntensityValue(double x, double y) {
    // One above the volume's range, so that callers can tell it from a value inside that range; 0
    // without a volume.
    const double outside = m_volume ? m_volume->ScalarRange()[1] + 1.0 : 0;
    const SliceData* const slice = UpdateSliceData();
    // Negating the whole test also sends NaN outside. With a width of 512, x = 511 is the last
    // position accepted.
    if (!slice || !(x >= 0 && y >= 0 && x <= slice->Width - 1 && y <= slice->Height - 1)) return outside;
    // Fractions are cut off, so this is the value of one stored pixel, without interpolation.
    return slice->Values[std::size_t(y) * slice->Width + std::size_t(x)];
}
