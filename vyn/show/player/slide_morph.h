#pragma once
#include "vyn/show/player/slide_scene.h"

/// Turns one slide into another: what both show moves to its new place and size, the rest fades.
class SlideMorph {
public:
    /// from: as it is left, to: as it begins.
    SlideMorph(const SlideMoment &from, const SlideMoment &to);

    /// place: of the slide, in units of the painter.
    void paint(QPainter *painter, const QRect &place, double progress) const;

private:
    struct Object {
        SlideMoment::Shape look;
        QString name, text;
        int kind; ///< of shape
        int other = -1; ///< the same thing on the other slide
        bool isUnchanged = false; ///< but for its place
        QRectF frame {}; ///< of a picture whose place is that of all of it, in parts of the slide
    };
    struct Side {
        QImage ground;
        std::vector<Object> objects;
    };
    static Side sideOf(const SlideMoment &moment);
    void match();
    void moveByInk(SlideMoment::Shape *from, SlideMoment::Shape *to) const;
    void moveByPicture(Object *from, Object *to) const;
    void drawMoving(QPainter *painter, const Object &object, const QSizeF &page, double t) const;
    void paintOrdered(QPainter *painter, const QSize &page, double t, const Side &order) const;

    Side m_from, m_to;
    bool m_changesOrder = false; ///< things lie above each other otherwise
};
