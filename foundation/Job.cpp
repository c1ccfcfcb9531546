#include "foundation/Job.h"
