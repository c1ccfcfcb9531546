#pragma once

class xMeshLabel;
class xPolyData;

/// The side on the jaw has to fit: brushes leave it alone. `gap`: between the body and the jaw. Either may be null.
void ProtectFit(xMeshLabel* body, xPolyData* jaw, float gap);
