#pragma once
#include <QElapsedTimer>
#include <QListWidget>

/// Slides as "12. Title", or "(12) Title" where they are hidden. People find them by the first letters of the title, too.
class TitleList : public QListWidget {
public:
    using QListWidget::QListWidget;
    void keyboardSearch(const QString &typed) override;

private:
    QString m_typed;
    QElapsedTimer m_sinceLast;
};
