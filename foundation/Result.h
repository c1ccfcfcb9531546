#pragma once

#include <string>
#include <tl/expected.hpp>

/// Why an operation failed. `text` is a plain sentence that can be shown to the user.
struct Failure {
    enum class Kind {
        Cancelled,     ///< the user or the caller stopped it
        BadInput,      ///< what was given can't be worked with
        BadFile,       ///< a file is damaged, of another kind, or too large for what it claims
        NotFound,      ///< a file, an entry or a solution doesn't exist
        Io,            ///< reading or writing failed: disk full, no permission, device gone
        NoResult,      ///< the algorithm found no sound result; the input was fine
        Internal,      ///< a defect of the program
    };
    Kind kind = Kind::Internal;
    std::string text;
};

/// A value, or the reason why there is none.
template <class T>
using Result = tl::expected<T, Failure>;
using Status = Result<void>;

inline tl::unexpected<Failure> Fail(Failure::Kind kind, std::string text) {
    return tl::unexpected(Failure{kind, std::move(text)});
}
inline tl::unexpected<Failure> Cancelled() { return Fail(Failure::Kind::Cancelled, "Operation was aborted"); }
