/*
 * Chooses a translated sentence by the kind of a failure alone, and logs it before it is shown.
 * The failure's own text always goes to the log, but into the dialog only for the two kinds that
 * the CT can cause.
 */
#include "ai/dialogs/xAIErrorText.h"

#include <QObject>

#include "foundation/log/xLog.h"
#include "foundation/widgets/xError.h"

QString xAIErrorText::GetMessage(const Failure& failure) {
    // Without a default, a compiler can warn when a new kind has no sentence. A value outside the
    // enum still gets the general one below.
    switch (failure.kind) {
        case Failure::Kind::BadInput:
            return QObject::tr("Invalid or missing input data for AI inference.");
        case Failure::Kind::NotFound:
            return QObject::tr("AI models not found! Please update CAD Assets.");
        case Failure::Kind::BadFile:
            return QObject::tr("Failed to initialize AI model session.");
        case Failure::Kind::Internal:
            return QObject::tr("AI inference failed.");
        case Failure::Kind::NoResult:
            return QObject::tr("AI inference post-processing failed.");
        case Failure::Kind::Cancelled:
            return QObject::tr("AI operation was aborted.");
        case Failure::Kind::Io:
            return QObject::tr("Resources allocation failure. Please close some background programs and try again.");
    }
    return QObject::tr("AI operation failed.");
}

void xAIErrorText::ShowError(const Failure& failure, QWidget* parent, const QString& title) {
    const QString caption = title.isEmpty() ? QObject::tr("AI inference Error") : title;
    logging::xGlobalLogger::GetLogger()->WriteString(caption + ": " + GetMessage(failure) +
                                                     "\nDebug: " + QString::fromStdString(failure.text));
    // What is wrong with the CT, the user can know and change.
    const bool ofCt = failure.kind == Failure::Kind::BadInput || failure.kind == Failure::Kind::NoResult;
    // For BadInput the user reads the sentence, an empty line and the failure's text, which isn't
    // translated; for Io the sentence alone.
    xError::ShowError(GetMessage(failure) + (ofCt ? "\n\n" + QString::fromStdString(failure.text) : QString()), caption,
                      false, parent);
}
