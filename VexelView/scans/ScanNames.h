#pragma once

class QString;

enum class ScannedPart { Unknown, UpperJaw, LowerJaw, Bite };

/// What a scanner's file shows, as its name tells in English, German or Latin words.
ScannedPart PartOf(const QString& file);
