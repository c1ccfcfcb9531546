#pragma once

#include <QJsonObject>
#include <optional>
#include <vector>

/// What recorded sessions keep of optimisations: what each run started from, and what it found.
namespace xReg2D3D::replay {

/// The result of a recorded run that started from the same, unless another run has taken it.
std::optional<std::vector<double>> TryReplayCmaesResult(const QJsonObject& signature, int dims);
void RecordCmaesResult(const QJsonObject& signature, const std::vector<double>& result);

}  // namespace xReg2D3D::replay
