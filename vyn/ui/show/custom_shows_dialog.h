#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/commands/show/show.h"

class KVPresentation;
class QListWidget;
class QPushButton;

/// The custom shows of a presentation, which is the object. The user data, an int, gets the number of the one to play,
/// from 1, or 0.
class KxCustomShowsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxCustomShowsDlg(QWidget *parent = nullptr);
    int dialogType() const override { return CustomShowsDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;
    void reject() override;

private:
    void fill(int row);
    zbase::tv_stdptr<vynoldapi::NamedSlideShow> currentShow() const;
    /// A new one without a show.
    void define(vynoldapi::NamedSlideShow *show);
    void remove();
    void copy();
    bool isTaken(const QString &name) const;
    QString freeName(const QString &pattern, const QString &end = {}) const;
    void close(int chosen);

    zbase::tv_stdptr<KVPresentation> m_presentation;
    zbase::tv_stdptr<vynoldapi::NamedSlideShows> m_shows;
    QListWidget *m_list;
    QPushButton *m_new, *m_edit, *m_remove, *m_copy, *m_show;
    bool m_changed = false;
};
