#pragma once

/// Teeth by their usual numbers: quadrants 1 and 2 above, 3 and 4 below, and from 1 at the midline to 8.
namespace teeth {

constexpr int QuadrantOf(int number) {
    return number / 10;
}
constexpr int PlaceOf(int number) {
    return number % 10;
}
constexpr bool IsToothNumber(int number) {
    return number >= 11 && number <= 48 && PlaceOf(number) >= 1 && PlaceOf(number) <= 8;
}
constexpr bool IsUpper(int number) {
    return QuadrantOf(number) <= 2;
}
/// On the patient's right.
constexpr bool IsRight(int number) {
    return QuadrantOf(number) == 1 || QuadrantOf(number) == 4;
}

/// Along the arch from the patient's left to the right: 0 to 15 above, 16 to 31 below. Antagonists are 16 apart.
constexpr int OrderOf(int number) {
    const int place = PlaceOf(number);
    switch (QuadrantOf(number)) {
        case 1:
            return place + 7;
        case 2:
            return 8 - place;
        case 3:
            return 24 - place;
        case 4:
            return place + 23;
        default:
            return -1;
    }
}
constexpr int NumberOf(int order) {
    if (order < 8) return 28 - order;
    if (order < 16) return 3 + order;
    return order < 24 ? 54 - order : 17 + order;
}

/// The same tooth in the American numbering: 1 to 32, from the patient's upper right to the left and back below.
constexpr int AmericanNumberOf(int number) {
    const int order = OrderOf(number);
    return IsUpper(number) ? 16 - order : order + 1;
}

/// The same tooth on the patient's other side.
constexpr int MirroredNumber(int number) {
    return QuadrantOf(number) % 2 ? number + 10 : number - 10;
}
constexpr int AntagonistOf(int number) {
    return NumberOf((OrderOf(number) + 16) % 32);
}

}  // namespace teeth
