#pragma once
// A few words without a text stream: labels of charts, rulers and galleries, prompts.
#include "core/text/text_ids.h"

#include <QColor>
#include <QSizeF>
#include <QString>
#include <QVector>

#include <functional>
#include <memory>
#include <optional>

class QPainter;
class ZavRenderCache;
struct TxCharFormat;

class TxBlock {
public:
    /// A line break in the text begins a new paragraph.
    struct Run {
        QString text;
        QString font = QStringLiteral("Calibri");
        double size = TxDefaultFontSize; ///< twips
        bool bold = false, italic = false, underline = false;
        int position = 0; ///< per cent of the size, negative below the line
        QColor color = Qt::black;
        int align = -1; ///< of the paragraph that it begins; -1: as the block
        std::function<void(TxCharFormat &)> finish {}; ///< adds what few words have
    };

    /// width in twips; 0: lines end only at breaks. toLeft: how its lines run, where somebody knows it.
    explicit TxBlock(const QVector<Run> &runs, double width = 0, int alignment = TxAlignLeft, std::optional<bool> toLeft = {});

    /// Twips.
    QSizeF size() const;
    /// Of its longest line.
    double linesWidth() const;
    /// Where each line begins, and at last where the text ends.
    QVector<double> lineTops() const;
    /// Its upper left corner lies at the painter's origin.
    void draw(QPainter *painter) const;

private:
    std::shared_ptr<ZavRenderCache> m_layout;
    double m_width;
};
