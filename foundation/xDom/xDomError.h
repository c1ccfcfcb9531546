/*
 * Gives the document functions one error type, so that failures come back as values with a
 * message.
 */
#pragma once

#include <string>
#include <tl/expected.hpp>

struct xDomError {
    int code = 0;
    std::string message;
};

template <class T>
using xDomResult = tl::expected<T, xDomError>;

/* The result converts to xDomResult of whatever type the caller returns. */
inline tl::unexpected<xDomError> DomFailure(std::string message) {
    return tl::unexpected(xDomError{0, std::move(message)});
}
