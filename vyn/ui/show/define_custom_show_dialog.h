#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/show.h"

class KVPresentation;
class QLineEdit;
class QListWidget;
class QPushButton;

/// Name and slides of one custom show. A slide may come several times.
class KxDefineCustomShowsDlg : public KxShellDialog {
    Q_OBJECT
public:
    /// show: the one to change; null makes a new one.
    KxDefineCustomShowsDlg(QWidget *parent, KVPresentation *presentation, vynoldapi::NamedSlideShow *show, const QString &name);
    int dialogType() const override { return 0; }
    /// What the user chose becomes one step.
    void accept() override;

private:
    void listSlides();
    void listShow();
    /// Numbers the slides of the show anew, and says what can be done with them.
    void refresh();
    void addSlides();
    void removeSlides();
    void moveSlide(int step);
    bool isNameGood();

    zbase::tv_stdptr<KVPresentation> m_presentation;
    zbase::tv_stdptr<vynoldapi::NamedSlideShows> m_shows;
    zbase::tv_stdptr<vynoldapi::NamedSlideShow> m_show;
    QLineEdit *m_name;
    QListWidget *m_slides, *m_chosen;
    QPushButton *m_add, *m_remove, *m_up, *m_down, *m_ok;
};
