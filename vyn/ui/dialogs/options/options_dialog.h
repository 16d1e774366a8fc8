#pragma once
#include "core/app/dialog/shell_dialog.h"

#include <QListWidget>
#include <QPointer>

class OptionsPage;

/// The names of the pages. Ctrl+Tab goes round.
class KxVynOptionsListWidget : public QListWidget {
    Q_OBJECT
public:
    using QListWidget::QListWidget;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

/// What people set for the whole program, and some things for the presentation in front, which may be its object.
class KxOptionsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxOptionsDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    /// Stays open on the page with something that can't be.
    void accept() override;

private:
    QVector<OptionsPage *> pages() const;
    /// The first one when there is none of that number.
    void showPage(int number);

    KxVynOptionsListWidget *m_list;
    QTabWidget *m_pages;
};
