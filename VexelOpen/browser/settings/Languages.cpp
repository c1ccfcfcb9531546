/*
 * Keeps the user's languages in languages.ini and loads the Qt translators of the chosen one. The
 * stored index links the parts: one position picks the name in the supported list and the file in
 * each of the four file lists. Install may store another index first, then drops the translators
 * it put in before and loads those of the index.
 */
#include "VexelOpen/browser/settings/Languages.h"

#include <QCoreApplication>
#include <QPointer>
#include <QSettings>
#include <QTranslator>

#include "foundation/paths/Paths.h"

namespace {

QSettings File() {
    return {HOMEDIR + "languages.ini", QSettings::IniFormat};
}

/// Files of one kind, one for each language.
QStringList Files(const char* kind, const char* standard) {
    return File().value(QString("Languages/Files") + kind, standard).toStringList();
}

/// The files have it in their names.
QStringList Codes() {
    QStringList codes;
    // "vexelopen_it.qm" gives "it". "default.qm" has no underscore, so indexOf is -1 and the cut
    // starts at 0, which gives "de"; that is why the first code is then set to "en".
    for (const QString& file : Files("Opener", "default.qm")) codes << file.mid(file.indexOf('_') + 1, 2).toLower();
    if (!codes.isEmpty()) codes[0] = "en";
    return codes;
}

}  // namespace

Languages Languages::Read() {
    const QSettings file = File();
    return {file.value("Languages/Supported", "English").toStringList(),
            file.value("Languages/CurrentIndex", 0).toInt()};
}

QString Languages::Code() {
    return Codes().value(Read().current, "en");
}

bool Languages::Choose(int language) {
    if (language == Read().current) return false;
    File().setValue("Languages/CurrentIndex", language);
    return true;
}

void Languages::Install(const QString& code) {
    if (const int index = Codes().indexOf(code.trimmed().left(2).toLower()); index >= 0) Choose(index);
    // The translators belong to qApp, which may delete them first; the pointer is then null and
    // deleting it does nothing.
    static std::vector<QPointer<QTranslator>> installed;
    for (const QPointer<QTranslator>& old : installed) delete old.data();
    installed.clear();
    const int language = Read().current;
    for (const QStringList& files : {Files("Opener", "default.qm"), Files("System", "qt_default.qm"),
                                     Files("Viewer", "vexelview_en.qm"), Files("CAD", "vexelcad_en.qm")}) {
        const QString file = HOMEDIR + "language/" + files.value(language);
        auto* const translator = new QTranslator(qApp);
        // A list that is shorter than the index gives an empty name: nothing is loaded and the
        // texts stay as they are in the source.
        if (!files.value(language).isEmpty() && translator->load(file) &&
            QCoreApplication::installTranslator(translator))
            installed.emplace_back(translator);
        else
            delete translator;
    }
}
