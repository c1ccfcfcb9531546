#pragma once

#include "VexelOpen/study/DatabaseChange.h"

class QXmlStreamWriter;

/// Declares the fields of a list. Readers go by the rows alone.
void WriteFields(QXmlStreamWriter& xml, DatabaseListId list);
