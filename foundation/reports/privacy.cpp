/*
 * Replaces parts of a text that look personal or secret with placeholders. Fixed patterns run
 * first, then the words collected by HideInReports, which are matched without regard to case.
 */
#include "foundation/reports/privacy.h"

#include <QRegularExpression>
#include <mutex>
#include <set>

namespace {

struct Rule {
    QRegularExpression pattern;
    QString replacement;
};

// The order matters: in "token: Bearer abc" the first rule hides "abc". If the second came first,
// it would take "Bearer" for the value and leave "abc" readable.
const std::vector<Rule>& Rules() {
    constexpr auto kAnyCase = QRegularExpression::CaseInsensitiveOption;
    static const std::vector<Rule> rules = {
        {QRegularExpression(R"(\b(bearer|basic)\s+\S+)", kAnyCase), R"(\1 <hidden>)"},
        {QRegularExpression(R"((\w*(?:password|passwd|secret|token|api_?key)\w*)["']?\s*[:=]\s*["']?[^\s"',;&]+)",
                            kAnyCase),
         R"(\1=<hidden>)"},
        {QRegularExpression(R"(([?&][\w-]+=)[^&\s"]+)"), R"(\1<hidden>)"},
        {QRegularExpression(R"([\w.+-]+@[\w.-]+)"), "<address>"},
        {QRegularExpression(R"([^\s"'=:]+\^[^"'=:]*)"), "<name>"},
        // Folders are often named after patients, with spaces.
        {QRegularExpression(R"((?<![\w/:])~?/[\w.~][^"':\n]*)", QRegularExpression::UseUnicodePropertiesOption),
         "<path>"},
        {QRegularExpression(R"((?=[^\s\d]*\d)[\w+/=.-]{32,})"), "<hidden>"},
    };
    return rules;
}

std::mutex mutex;
std::set<QString> hidden;

}  // namespace

void HideInReports(const QString& words) {
    const std::lock_guard lock(mutex);
    // "Roe^Ann B" adds "Roe" and "Ann". Single letters are left out, because replacing them
    // everywhere would ruin the text.
    for (const QString& word : words.split(QRegularExpression(R"([\s^,;=]+)")))
        if (word.size() > 1) hidden.insert(word);
}

QString WithoutPrivateParts(QString text) {
    for (const Rule& rule : Rules()) text.replace(rule.pattern, rule.replacement);
    const std::lock_guard lock(mutex);
    for (const QString& word : hidden) text.replace(word, "<name>", Qt::CaseInsensitive);
    return text;
}
