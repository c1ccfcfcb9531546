#pragma once
#include "qt.h"
#include "vtk.h"
