#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/panes.h"

class QRadioButton;
class QSpinBox;

/// The zoom of a view, which is the object: it fits, one of a few usual values, or any percentage.
class KxViewZoomDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxViewZoomDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;
    /// A bare letter or digit chooses, as it would with Alt.
    bool processAccelKey(QKeyEvent *event) override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void onValueChanged(int percent);
    void showFittingZoom();
    void askAgain();

    zbase::tv_stdptr<IKPaneInfo> m_pane;
    QRadioButton *m_fit;
    QVector<QPair<int, QRadioButton *>> m_usual;
    QRadioButton *m_other; ///< hidden; checked while the value is none of the others
    QSpinBox *m_percent;
};
