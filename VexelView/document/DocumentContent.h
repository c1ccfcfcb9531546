#pragma once

#include <map>
#include <string>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/xml/CXml.h"

struct xVarororAzerudiDocument::Content {
    mutable CXml Tree;                              // its getters fill result areas
    std::map<std::string, DataInliningMode> Modes;  // of the values that have one
    DataInliningMode Forced = DataInliningMode::Default;
};
