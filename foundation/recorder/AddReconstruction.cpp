/*
 * Finds the live button that adds the same reconstruction as a recorded event. The visible
 * choosers under the window offer their usable buttons of the wanted role; those of the wanted
 * type are scored by name, class and distance, and the best one is returned. A button's role comes
 * from the names of the widgets around it, its type and name from its properties.
 */
#include "foundation/recorder/AddReconstruction.h"

#include <QAbstractButton>
#include <QVariant>
#include <climits>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/RecordedEvent.h"

using namespace recording;

namespace replay {
namespace {

// Numbers and numeric texts come out in one form, so 7 and "07" both give "7" and compare equal to
// recorded text.
QString PropertyText(const QObject* object, const char* name) {
    const QVariant value = object->property(name);
    bool isNumber = false;
    const int number = value.toInt(&isNumber);
    return isNumber ? QString::number(number) : value.toString();
}

struct Offer {
    QAbstractButton* button;
    QString role, type, name;
};

QList<Offer> Offers(QWidget* topLevel, const QString& role, bool& anyRoot) {
    QList<Offer> offers;
    for (QWidget* const root : WithDescendants(topLevel)) {
        if (!IsAddReconstructionRoot(root) || !root->isVisible()) continue;
        anyRoot = true;
        for (auto* const button : root->findChildren<QAbstractButton*>())
            if (button->isVisible() && button->isEnabled() && AddReconstructionSemanticRole(button, root) == role)
                offers.append({button, role, PropertyText(button, "type"), PropertyText(button, "name")});
    }
    return offers;
}

int Score(const GUIEvent& event, QWidget* topLevel, const Offer& offer, const QString& name) {
    // The name is a preference, not a condition: a button of the same name 400 pixels off its
    // recorded place gets 220 - 400 / 16 = 195 and loses to another on the spot with 200.
    int score = !name.isEmpty() && offer.name == name ? 220 : 200;
    const QString& recordedClass = event.target.className;
    if (!recordedClass.isEmpty() && recordedClass == offer.button->metaObject()->className()) score += 10;
    if (event.hasNormalizedTopLevel)
        score -=
            (Centre(offer.button, topLevel) - ExpectedPoint(event.normalizedTopLevel, topLevel)).manhattanLength() / 16;
    return score;
}

}  // namespace

bool IsAddReconstructionRoot(const QWidget* widget) {
    return widget && (widget->objectName() == "AddNewReconstruction" ||
                      qstrcmp(widget->metaObject()->className(), "TAddNewReconstructionWidget") == 0);
}

QString AddReconstructionSemanticRole(const QAbstractButton* button, const QWidget* root) {
    if (!root) return {};
    // The nearest known name above the button decides, so a quick pick has no role even inside a
    // workflow list. The root's own name isn't looked at.
    for (const QWidget* widget = button; widget && widget != root; widget = widget->parentWidget()) {
        const QString name = widget->objectName();
        if (name == "quickPicksRow") return {};
        if (name == "listOfWorkflows" || name == "workflowTypeDesc") return kAddReconstructionWorkflowRole;
        if (name == "scrollAreaWidgetContents_2" || name == "selectReconstructionTypeFrm")
            return kAddReconstructionDesignRole;
    }
    return {};
}

bool IsAddReconstructionTarget(const WidgetDescriptor& target) {
    return target.automationProperties[kAutomationContextKey] == kAddReconstructionContext &&
           !target.automationProperties[kAddReconstructionRoleKey].isEmpty() &&
           !target.automationProperties[kAddReconstructionTypeKey].isEmpty();
}

QWidget* ResolveAddReconstructionSemanticTarget(const GUIEvent& event, QWidget* topLevel, QString& error) {
    const auto& wanted = event.target.automationProperties;
    const QString role = wanted[kAddReconstructionRoleKey], type = wanted[kAddReconstructionTypeKey],
                  name = wanted[kAddReconstructionNameKey];
    // Lets the error tell a chooser that isn't showing from one that lacks the button.
    bool anyRoot = false;
    const QList<Offer> offers = Offers(topLevel, role, anyRoot);

    QWidget* best = nullptr;
    // Starts below the scores that distance can make negative, so a lone match is taken however
    // far it lies.
    int bestScore = INT_MIN;
    QStringList available;
    for (const Offer& offer : offers) {
        // Collected before the type is compared, so the error shows what was there instead, up to
        // eight entries.
        if (!offer.type.isEmpty() && available.size() < 8)
            available << QString("%1:%2/%3").arg(offer.role, offer.type, offer.name.isEmpty() ? "-" : offer.name);
        if (offer.type != type) continue;
        const int score = Score(event, topLevel, offer, name);
        // On a tie the button found first stays.
        if (score > bestScore) best = offer.button, bestScore = score;
    }
    if (best) return best;

    const QString description = QString("role=%1 type=%2 name=%3").arg(role, type, name.isEmpty() ? "-" : name);
    error = anyRoot ? QString("Add Reconstruction semantic target not found; wanted=%1 available=[%2]")
                          .arg(description, available.join("; "))
                    : QString("Add Reconstruction widget not found; wanted=%1").arg(description);
    return nullptr;
}

}  // namespace replay
