#pragma once

#include <cstdint>

namespace ml::csg {

/// The operations, in the low five bits of both codes below.
namespace op {
inline constexpr std::uint16_t merge = 0x01;
inline constexpr std::uint16_t intersection = 0x02;
inline constexpr std::uint16_t left_difference = 0x04;
inline constexpr std::uint16_t right_difference = 0x08;
inline constexpr std::uint16_t split = 0x10;
inline constexpr std::uint16_t mask = 0x1F;

inline constexpr std::uint16_t first_only = 0x20;
inline constexpr std::uint16_t second_only = 0x40;
inline constexpr std::uint16_t sides = 0x60;
inline constexpr std::uint16_t second_wide = 0x80;
inline constexpr std::uint16_t first_wide = 0x100;
inline constexpr std::uint16_t filters = 0x180;
}  // namespace op

/// What a boolean returns: one operation, and bits that change it.
enum class boolean_operation_type : std::uint16_t {
    boolean_union = op::merge,
    boolean_intersection = op::intersection,
    boolean_difference = op::left_difference,
    boolean_reverse_difference = op::right_difference,
    boolean_split = op::split,         ///< all pieces of the first mesh, unless a bit below names a mesh
    first_mesh_only = op::first_only,  ///< with second_mesh_only: both
    second_mesh_only = op::second_only,
    set_filter_second_wide = op::second_wide,  ///< an open cutter: of the first mesh only parts that the cut closes off
    set_filter_first_wide = op::first_wide,    ///< the same for the second mesh
};
constexpr boolean_operation_type operator|(boolean_operation_type a, boolean_operation_type b) {
    return boolean_operation_type(static_cast<std::uint16_t>(a) | static_cast<std::uint16_t>(b));
}

/// The same bits for a slice, which returns the parts of both meshes as two meshes.
enum class slice_type : std::uint16_t {};

}  // namespace ml::csg
