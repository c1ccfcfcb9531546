#pragma once

#include <functional>

class xPolyData;

/// Observers of an object hear of each copy of its mesh that somebody takes to keep it, measure it or hand it on. An
/// object whose own mesh lags behind gives the copy its true shape. Called on any thread.
using MeshHandedOut = std::function<void(xPolyData* copy)>;
