#pragma once

/// How a drawn contour combines with a label.
enum class TDrawOperation : int { Add, Erase, Intersect, Xor, Replace };
