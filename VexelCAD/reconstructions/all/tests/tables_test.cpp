/*
 * Prints the tables of all workflows and guests as one text and compares it with a kept one, so
 * that a step's number, title, panel or way can't change unnoticed. If they differ, the new text
 * goes to tables.txt in the working directory and the first line that differs is named.
 */
#include <gtest/gtest.h>

#include <QFile>

#include "VexelCAD/reconstructions/all/AllWorkflows.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"

namespace {

QString Print(const WorkflowTable& table) {
    QString text = QString("%1 %2: %3\n").arg(table.type).arg(table.element, table.name);
    for (const auto& [number, step] : table.steps) {
        text += QString("  %1 %2 [%3]\n").arg(number).arg(step.title, step.panel);
        auto ways = step.ways;
        // The order in which ways were added doesn't count, unless two share a choice: those stay
        // as they were.
        std::ranges::stable_sort(ways, {}, &WorkflowTable::Way::choice);
        for (const auto& way : ways)
            text += QString("    %1> %2 %3\n").arg(way.when ? "?" : "").arg(way.to).arg(way.label);
    }
    return text;
}

QString PrintAll() {
    RegisterWorkflows();
    std::map<QString, QString> texts;
    // Sorted by element, so the order of registering leaves no trace.
    for (const WorkflowEntry& entry : Workflows::GetAll()) texts[entry.table->element] = Print(*entry.table);
    for (const WorkflowTable* const guest : Guests::GetAll()) texts[guest->element] = Print(*guest);
    QString all;
    for (const auto& [element, text] : texts) all += text;
    return all;
}

}  // namespace

// Projects know steps by their numbers, so these stay. After a change that is meant, the new text replaces the old one.
TEST(Tables, AreAsTheyWere) {
    const QString now = PrintAll();
    QFile known(QUVERO_TABLES);
    ASSERT_TRUE(known.open(QFile::ReadOnly));
    const QStringList before = QString::fromUtf8(known.readAll()).split('\n'), after = now.split('\n');
    if (before == after) return;
    QFile changed("tables.txt");
    ASSERT_TRUE(changed.open(QFile::WriteOnly));
    changed.write(now.toUtf8());
    const auto first = std::ranges::mismatch(before, after);
    // Lines count from 1. Where one text is shorter, its iterator is at the end and mustn't be
    // read.
    FAIL() << "line " << first.in1 - before.begin() + 1 << " was \""
           << (first.in1 == before.end() ? "" : first.in1->toStdString()) << "\" and is \""
           << (first.in2 == after.end() ? "" : first.in2->toStdString()) << "\". All is in "
           << QFileInfo(changed).absoluteFilePath().toStdString();
}
