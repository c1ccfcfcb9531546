#pragma once

#include <QStringList>

/// The languages that the user's data folder has translations for. English is built in.
struct Languages {
    QStringList names;
    int current = 0;

    static Languages Read();
    /// Of the current one, such as "it".
    static QString Code();
    /// For the next start. False when it is the current one.
    static bool Choose(int language);

    /// Translates the program's texts from now on. A code as "it" or "it-IT" chooses the language first.
    static void Install(const QString& code = {});
};
