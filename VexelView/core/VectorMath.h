#pragma once

class QRectF;

/// Small functions on vectors of three doubles (two where the name says 2D). An output may be one of the
/// inputs. Angles are radians.
namespace planner {

double GetRadiansFromDeg(double degrees);
double GetDegFromRadians(double radians);
int Signum(double x);
double ArcTan2(double y, double x);
bool IsEqual(double a, double b);  ///< within 1e-6
bool IsEqual(const double* a, const double* b);

void setVector(const double* from, double* to);
void addVector(const double* a, const double* b, double* out);
void subtractVector(const double* a, const double* b, double* out);
void multiplyVector(const double* v, double factor, double* out);
// Without an output they change the first vector.
void addVector(double* a, const double* b);
void subtractVector(double* a, const double* b);
void multiplyVector(double* v, double factor);
double ScalarProd(const double* a, const double* b);
double ScalarProd2D(const double* a, const double* b);
double ScalarProdABS(const double* a, const double* b);  ///< sum of |a_i * b_i|
/// a x b, scaled to length 1 unless it is shorter than 1e-5.
void VectorProd(const double* a, const double* b, double* out);
double Norm(const double* v);
double Norm2(const double* v);
/// Largest and smallest absolute component, and which it is.
double MAX_Norm(const double* v, int& index);
double MIN_Norm(const double* v, int& index);
/// False for a vector shorter than 1e-6, which stays as it is.
bool Normalize(double* v);
bool Normalize2(double* v);
double Distance(const double* a, const double* b);
double Distance2D(const double* a, const double* b);

/// Angle of two unit vectors, from 0 to pi.
double GetAngle(const double* a, const double* b);
/// The same, negative when a x b points against `normal`.
double GetAngle(const double* a, const double* b, const double* normal);
/// Turn from `p` to `q` about `axis` through `centre`, between -pi/2 and pi/2.
double GetAngle(const double* p, const double* q, const double* centre, const double* axis);
/// Right-handed rotation in three rows of four. The axis is normalised in place; one shorter than 1e-6 leaves `matrix`
/// alone.
void GetRotationMatrix(double* axis, double angle, double* matrix);
/// Turns `v` by the negative angle of the matrix and scales it to length 1.
void RotateVector(double* v, const double* matrix);
void RotateVectorCopy(const double* v, const double* matrix, double* out);
/// Turns a point about the axis through `centre` the same way round; null `out`: over the centre.
void RotatePoint(const double* point, double angle, double* axis, double* centre, double* out);

/// Foot of `p` on the plane through `q`; the normal has length 1.
void ProjectionPoint(const double* p, double* out, const double* normal, const double* q);
double Plane_Point_Distance(const double* point, const double* normal,
                            const double* planePoint);  ///< (planePoint - point) . normal
bool IsInPlane(const double* p, const double* origin, const double* normal);
/// 0: the segment meets the plane in `out`. 2: it lies in the plane. -2: it runs parallel.
/// -1 or 1: it ends before the plane, on the side of `a`; `out` is where its line meets the plane.
int Plane_Line_Intersect(const double* normal, const double* planePoint, const double* a, const double* b, double* out);
/// 1 with both points in `out`, 0 when the plane misses the circle.
int Plane_Circle_Intersect(const double* planeNormal, const double* planePoint, const double* circleNormal,
                           const double* centre, double radius, double* out);
/// Clips the endless line through `a` and `b` to the rectangle. 0 when it misses, or a = b.
int Line_Rect_Intersect(const double* a, const double* b, const QRectF& rect, double* p1, double* p2);
/// The segment in which two parallelograms of four corners cross; 0 when they don't.
int Rect_Rect_Intersect(const double (*a)[3], const double (*b)[3], double* out1, double* out2);
/// Whether `p` lies within 8 of the segment.
bool PointOnLine2D(const double* a, const double* b, const double* p);
/// Gives a segment a new length, keeping its middle (mode 0), `p` (1) or `q` (2).
void ResizeLine2D(double* p, double* q, double length, int mode);
/// Solves w = x * u + y * v, where u and v aren't parallel. Tells the pair of equations it used:
/// 1 (x, y), 2 (x, z), 3 (y, z).
int SolveLin(const double* u, const double* v, const double* w, double* out);
/// Where the line through `point` enters and leaves the extent along `direction` of the box from 0 to `dims`.
void GetEdgePoints(const double* direction, const double* point, const double* dims, double* enter, double* leave);

/// The end of `axis` that points to lower z, projected onto the plane.
void ProjectMaxillaMandibla(const double* origin, const double* axis, const double* normal, const double* planePoint,
                            double* out);
/// -1 and 1 tell on which side of a cross-section the cheek lies, 0 that it can't be told. The vector that points wrong
/// is turned.
int GetBLOrientation(const double* origin, double* tangent, const double* viewUp, double* normal);
/// Index of the sample after which the line from `point` meets the polyline, nearest crossing first. -1: no crossing.
int ShootTheCurve(const double* direction, const double* point, const double (*points)[3], int count, double* out);

/// Of row `axis` in a table of three rows: 1 strictly rising, 2 strictly falling or all equal, 0 neither.
int CheckSorted(const double* values, int count, int axis);
/// Orders the columns of such a table by that row.
void BubleSort(double* values, int count, int axis);

}  // namespace planner
