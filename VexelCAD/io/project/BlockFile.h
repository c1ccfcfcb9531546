#pragma once

#include <QString>
#include <optional>
#include <span>
#include <string>

/// The frame of a project's block file: the body, then a footer that names the description it belongs to.
namespace BlockFile {

struct FileBodyAndFooter {
    std::span<const char> body, footer;
    std::optional<std::string> hash;  ///< SHA-256 of the description; unset without a footer
};
FileBodyAndFooter Split(std::span<const char> file);
std::string MakeFooter(const std::string& hash);

/// Whether the body is a compressed container.
bool IsCompressed(std::span<const char> body);

}  // namespace BlockFile
