#pragma once
#include "core/app/dialog/shell_dialog.h"

class QCheckBox;
class QLabel;

/// How a movie, or with user data a sound, is to start in shows. Confirmed: by itself.
class KxInsertMediaDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxInsertMediaDlg(QWidget *parent);
    int dialogType() const override;
    void dialogUserdataChanged() override;

private:
    QLabel *m_question;
};

/// Before music that plays behind all slides goes with its sign.
class KxDeleteBkgndMusicDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxDeleteBkgndMusicDlg(QWidget *parent);
    int dialogType() const override;
    /// Whether it asks again counts whatever the answer is.
    void done(int result) override;

private:
    QCheckBox *m_neverAgain;
};
