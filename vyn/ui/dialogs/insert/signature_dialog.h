#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/insert/signatures.h"

#include <QPainterPath>
#include <QWidget>

/// Where people sign with mouse, finger or pen.
class KSignaturePad : public QWidget {
    Q_OBJECT
public:
    explicit KSignaturePad(QWidget *parent = nullptr);
    bool isEmpty() const { return m_strokes.isEmpty(); }
    void clear();
    /// The ink alone, cut to its size, three times as fine as the screen.
    QImage picture() const;
    QSize sizeHint() const override;

Q_SIGNALS:
    void changed();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void paintInk(QPainter &painter) const;

    QVector<QPolygonF> m_strokes;
};

class KxSignatureDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxSignatureDlg(QWidget *parent = nullptr);
    int dialogType() const override { return SignatureDialog; }
    HRESULT dialogUpdate() override { return userData() ? S_OK : E_FAIL; }
    void accept() override;

private:
    KSignaturePad *m_pad;
};
