#pragma once

// The document has a module of its own, which the patient list uses without the planner.
#include "VexelView/document/xVarororAzerudiDocument.h"
