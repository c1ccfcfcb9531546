/*
 * Turns a desktop view and the size of the area into rectangles for the planner's windows, without
 * touching a window itself. Arrange works out shared measures first; then the case of the view
 * adds its places and says what the two upright windows show, which window carries the legend and
 * which panels go with it. Views with a single window come back without places: FullScreenType
 * tells what they show, and the caller supplies the rectangle. The two CPR tests only sort the
 * views and have no part in the geometry.
 */
#include "VexelView/window/layout/Arrangement.h"

#include <algorithm>

#include "foundation/widgets/ScreenScale.h"

namespace {

// Views arrive here as plain numbers, so the lists below hang on the numeric values of
// TDesktopView. Renumbering that enum would change the answers without any compile error.
bool Among(int view, std::initializer_list<int> views) {
    return std::find(views.begin(), views.end(), view) != views.end();
}

/// Rectangles are computed in fractions of a pixel and cut off, so that neighbours never overlap.
QRect Cut(double x, double y, double width, double height) {
    // Position and size are cut separately, so the right edge can only fall short, never run over:
    // x = 458.67 with width 452.67 becomes 458 + 452 = 910, where the exact edge is 911.33.
    return {int(x), int(y), int(width), int(height)};
}

}  // namespace

// An empty answer means that the view has several windows or none, and that its places come from
// Arrange.
std::optional<TImageType> FullScreenType(TDesktopView view) {
    switch (view) {
        case _3D_FULLSCREEN_VIEW:
            return TImageType::View3D;
        case _CPR_FULLSCREEN_VIEW:
            return TImageType::CPR;
        case _AXIAL_FULLSCREEN_VIEW:
            return TImageType::Axial;
        case _CORONAL_FULLSCREEN_VIEW:
            return TImageType::Coronal;
        case _SAGITTAL_FULLSCREEN_VIEW:
            return TImageType::Sagittal;
        case _CROSS_FULLSCREEN_VIEW:
            return TImageType::CrossSection;
        case _TANGENT_FULLSCREEN_VIEW:
            return TImageType::Tangent;
        default:
            return std::nullopt;
    }
}

// SetDesktopView replaces these views with _MPR_3D_VIEW while there is no curve, so a view missing
// from this list would be shown without one.
bool ContainsCPR(TDesktopView view) {
    return Among(view, {10, 11, 12, 13, 14, 21, 23, 24, 27});
}

// Wider than ContainsCPR: whatever passes there passes here too. SetDesktopView compares the old
// and the new view with it to see when the upright slices have to be straightened.
bool IsCPRView(TDesktopView view) {
    return ContainsCPR(view) || Among(view, {5, 9, 15, 16, 17, 18, 28});
}

Arrangement Arrange(TDesktopView view, QSize area, int left) {
    constexpr auto coronal = TImageType::Coronal, sagittal = TImageType::Sagittal;
    constexpr auto cross = TImageType::CrossSection, tangent = TImageType::Tangent;
    // Doubles, so that the divisions below keep their fractions until they are cut. A and B are
    // what two neighbours share once the margin and a gap of 2 pixels are taken off: 1366 x 768
    // with left = 4 gives A = 1360 and B = 766.
    const double W = area.width(), H = area.height(), L = left, A = W - L - 2, B = H - 2;
    // For that size half = 680, low = 385 and right = 686. The left column covers 4 to 684, the
    // right one 686 to 1366, and the lower row 385 to 768.
    const double half = int(A / 2), low = int(B / 2 + 2), right = int(L + A / 2 + 2);
    // A large view with a column of three beside it.
    const double large = int(2 * A / 3), third = int((H - 4) / 3), beside = int(L + large + 2), rest = int(A - large);
    // The bottom one takes what rounding leaves. At H = 768, third is 254; top and middle start at
    // 0 and 256, and bottom starts at 512 with a height of 256, which ends exactly at the lower
    // edge.
    const QRect top = Cut(beside, 0, rest, third), middle = Cut(beside, third + 2, rest, third),
                bottom = Cut(beside, 2 * third + 4, rest, H - 2 * third - 4), main = Cut(L, 0, large, H);

    Arrangement out;
    const auto place = [&out](int window, const QRect& where) { out.Places.push_back({window, where}); };
    switch (view) {
        case _MPR_VIEW:
            place(AxialWindow, Cut(L, 0, half, H));
            place(CoronalWindow, Cut(right, 0, half, B / 2));
            place(SagittalWindow, Cut(right, low, half, B / 2));
            out.Second = coronal, out.Third = sagittal, out.Hints = AxialWindow;
            break;
        case _MPR_3D_VIEW:
            place(SpaceWindow, Cut(L, 0, half, B / 2));
            place(AxialWindow, Cut(L, low, half, B / 2));
            place(SagittalWindow, Cut(right, low, half, B / 2));
            place(CoronalWindow, Cut(right, 0, half, B / 2));
            out.Second = coronal, out.Third = sagittal, out.Hints = SpaceWindow;
            break;
        case _MPR_3D_COMPACT_VIEW:
            place(AxialWindow, top);
            place(CoronalWindow, middle);
            place(SagittalWindow, bottom);
            place(SpaceWindow, main);
            out.Second = coronal, out.Third = sagittal, out.Hints = SpaceWindow;
            break;
        case _3D_CROSS_AXIAL:
            place(CoronalWindow, Cut(beside, 0, rest, B / 2));
            place(AxialWindow, Cut(beside, low, rest, B / 2));
            place(SpaceWindow, main);
            out.Second = cross, out.Hints = SpaceWindow;
            break;
        case _3D_CROSS_CPR:
        case _3D_3x1_CPRRAYSUM:
            // The width is A - half instead of half, so the right window gets the odd pixel: at W
            // = 1367, half is 680 and the window runs from 686 over 681 pixels to the edge.
            place(CoronalWindow, Cut(int(L + half + 2), 0, A - half, B / 2));
            place(PanoramaWindow, Cut(L, low, W - L, B / 2));
            place(SpaceWindow, Cut(L, 0, half, B / 2));
            out.Second = cross, out.Hints = view == _3D_CROSS_CPR ? PanoramaWindow : SpaceWindow;
            break;
        case _3D_CROSS_TANGENT_AXIAL:
        case _3D_CPR_CROSS_TANGENT_AXIAL:
            place(CoronalWindow, top);
            place(SagittalWindow, middle);
            place(AxialWindow, bottom);
            if (view == _3D_CROSS_TANGENT_AXIAL) {
                place(SpaceWindow, main);
            } else {
                // Both heights follow the column beside them. At H = 768 the space window ends at
                // 510, level with the middle window, and the panorama starts at 512 like the
                // bottom one.
                place(SpaceWindow, Cut(L, 0, large, 2 * third + 2));
                place(PanoramaWindow, Cut(L, 2 * third + 4, large, H - 2 * third - 4));
            }
            out.Second = cross, out.Third = tangent, out.Hints = SpaceWindow;
            break;
        case _3D_AXIAL_5X1:
            // The sections get the lower third over the full width, the other two share the upper
            // two thirds. At B = 766 the upper windows end at 510 and the lower one starts at 512.
            place(CoronalWindow, Cut(L, int(2 * B / 3 + 2), W - L, B / 3));
            place(AxialWindow, Cut(int(L + half + 2), 0, A - half, 2 * B / 3));
            place(SpaceWindow, Cut(L, 0, half, 2 * B / 3));
            out.Second = cross, out.Hints = SpaceWindow;
            break;
        case _CPR_CROSS_3D_VIEW:
        case _CPR_CROSS_AXIAL_VIEW:
        case _CROSS_TANGENT_3D_VIEW:
        case _CROSS_AXIAL_3D_VIEW: {
            const bool panorama = view == _CPR_CROSS_3D_VIEW || view == _CPR_CROSS_AXIAL_VIEW;
            // c is the width of the left column with its gap: two fifths of the area beside a
            // panorama, otherwise half. At W = 1366 two fifths give c = 546; the left window ends
            // at 4 + 544 = 548 and the right column starts at 550.
            const double c = panorama ? int(2 * W / 5) : int(W / 2), x = c + L, w = int(W - c - 4);
            place(CoronalWindow, Cut(x, 0, w, H / 2));
            // The extra pixel of height makes up for an odd H: at 767 the window starts at 383 and
            // needs 384 rows to reach the edge, but H / 2 alone is cut to 383.
            place(panorama                         ? PanoramaWindow
                  : view == _CROSS_TANGENT_3D_VIEW ? SagittalWindow
                                                   : AxialWindow,
                  Cut(x, int(H / 2), w, H / 2 + 1));
            const int first = view == _CPR_CROSS_AXIAL_VIEW ? AxialWindow : SpaceWindow;
            place(first, Cut(L, 0, c - 2, H));
            out.Second = cross, out.Hints = first;
            if (view == _CROSS_TANGENT_3D_VIEW) out.Third = tangent;
            break;
        }
        case _DRAW_CPR_VIEW: {
            // t stays uncut, so that the rounding doesn't add up from column to column. At W =
            // 1366 and L = 4 it is 452.67, and the columns start at 4, 458 and 913.
            const double t = (W - L - 4) / 3;
            place(CoronalWindow, Cut(L, 0, int(t), B / 2));
            place(AxialWindow, Cut(L + t + 2, 0, int(t), B / 2));
            place(SagittalWindow, Cut(2 * t + 4 + L, 0, int(t), B / 2));
            place(PanoramaWindow, Cut(L, low, W - L, B / 2));
            out.Second = coronal, out.Third = sagittal, out.Hints = PanoramaWindow, out.ObjectTree = false;
            break;
        }
        case _DRAW_NERVE_VIEW:
            place(CoronalWindow, Cut(L, 0, W - L - 2, B / 2));
            place(PanoramaWindow, Cut(L, low, W - L, B / 2));
            out.Second = cross, out.ObjectTree = false;
            break;
        case _DRAW_AIRWAYS: {
            const double w = int(A - half), x = int(L + half + 2);
            // The height equals two thirds and a gap, in line with the two windows at the right:
            // at H = 768 both sides end at 510, and the panorama starts at 512.
            place(SagittalWindow, Cut(L, 0, w, H - 4 - third));
            place(PanoramaWindow, Cut(L, H - 2 - third, W - L, third));
            place(AxialWindow, Cut(x, 0, w, third));
            place(SpaceWindow, Cut(x, third + 2, w, third));
            out.ObjectTree = false;
            break;
        }
        case _PREVIEW_CROSS_TANGENT:
        case _PREVIEW_CROSS_3D: {
            // One part for the preview and two for each window: p + 2 * q never exceeds e, the
            // width between the side margins.
            const double m = adjustWidth(18), e = W - 2 * m, p = int(0.2 * e), q = int(0.4 * e);
            const double y = int(H / 2 - adjustHeight(50)), k = int(H / 2 - adjustHeight(10));
            out.Preview = Cut(L + m, y, p, k);
            if (view == _PREVIEW_CROSS_TANGENT) {
                place(CoronalWindow, Cut(L + m + p + 2, y, q, H / 2));
                place(SagittalWindow, Cut(L + m + p + q + 4, y, q, H / 2));
                out.Third = tangent;
            } else {
                place(SpaceWindow, Cut(L + m + p + q, y, q, k));
                place(CoronalWindow, Cut(L + m + p, y, q, k));
            }
            out.Second = cross, out.ObjectTree = false, out.LibraryPanel = true;
            break;
        }
        case _TMJ_LAYOUT_MPR: {
            const double a = int(W / 4 - 4), b = int(W / 4 - 2), h = int(H / 2), g = int(H / 2 + 1);
            // Four columns of a quarter each, the first joint in the left two and the second in
            // the right two. The joint windows are listed even if they don't exist yet;
            // ArrangeWindows skips an index beyond its list.
            place(AxialWindow, Cut(L + W / 4, h, a, g));
            place(CoronalWindow, Cut(L, 0, b, h));
            place(SagittalWindow, Cut(L, h, b, g));
            place(SpaceWindow, Cut(L + W / 4, 0, a, h));
            place(JointAxialWindow, Cut(W / 2 + L, h, a, g));
            place(JointCoronalWindow, Cut(3 * W / 4 + L, 0, a, h));
            place(JointSagittalWindow, Cut(3 * W / 4 + L, h, a, g));
            place(JointSpaceWindow, Cut(W / 2 + L, 0, a, h));
            out.Second = coronal, out.Third = sagittal;
            break;
        }
        case _STL_REGISTRATION_VIEW: {
            const double t = (W - L - 4) / 3;
            place(AxialWindow, Cut(L, low, int(t), B / 2));
            place(CoronalWindow, Cut(t + L + 2, low, int(t), B / 2));
            place(SagittalWindow, Cut(2 * t + L + 2, low, int(t), B / 2));
            // The upper row is filled only in its left half.
            place(SpaceWindow, Cut(L, 0, (W - L - 4) / 2, B / 2));
            out.Second = coronal, out.Third = sagittal, out.Hints = SagittalWindow;
            break;
        }
        // Full-screen views also end here with no places. Unless the caller adds one,
        // ArrangeWindows hides all windows.
        default:
            break;
    }
    return out;
}
