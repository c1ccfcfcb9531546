#pragma once

/// The work of decoding healing abutments ends with files for other programs.
void RegisterDecodingEnd();
