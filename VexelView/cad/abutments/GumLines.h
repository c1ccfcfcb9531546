#pragma once

#include <QWidget>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "VexelCAD/library/margins/MarginLine.h"

class BorrowedLook;
class QToolButton;
class xMeshLabel;

/// Lets the user draw on a scan where something leaves the gum, by a few points for each tooth. What he drew is there
/// again when he comes back to it.
class GumLines : public QWidget {
public:
    explicit GumLines(const QString& help);
    ~GumLines() override;

    /// Starts the tool, or goes on with it. Null among what covers the scan is left out.
    void Draw(xMeshLabel* scan, const std::vector<int>& teeth, int tooth, const std::vector<xMeshLabel*>& covering);
    /// Another tool follows.
    void End();

    std::function<void(int tooth)> ToothChosen;
    /// Also with the first points, which don't run around the tooth yet.
    std::function<void(const xMarginLine& line, const QString& step)> Drawn;
    /// The tooth's line is gone: what was found without one counts again.
    std::function<void(int tooth, const QString& step)> Skipped;

private:
    void Take(const xMarginLine& line, const QString& step);
    void ShowSkip(int tooth);

    QToolButton* m_skip;
    std::map<int, xMarginLine> m_lines;
    std::vector<std::unique_ptr<BorrowedLook>> m_looks;
};
