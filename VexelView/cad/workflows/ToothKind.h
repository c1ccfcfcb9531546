#pragma once

class QString;
struct Tooth;
enum class ItemStatus : int;

/// How charts show a tooth of a workflow, which is named by its element.
ItemStatus LookOfKind(const Tooth& tooth, const QString& workflow);
