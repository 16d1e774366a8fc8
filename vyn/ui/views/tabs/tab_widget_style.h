/*
 * Declares the looks of the tabs as a chain of styles: the boxes are the base, 2013 replaces their
 * parts, and 2016 and 2018 each start from 2013. Users call makeTabWidgetStyle and need only the
 * QStyle that it returns. What a look doesn't override comes from the one before it, and several
 * overrides hand widgets of other kinds back to it as well.
 */
#pragma once
#include "core/app/style/style.h"

#include <memory>

class KxVynTabWidget;

/// Tabs as the theme's generation paints them: boxes at first, later labels with a line below the one in front.
std::unique_ptr<QStyle> makeTabWidgetStyle(int generation);

class KxVynTabWidgetStyle : public KQIVStyle {
    Q_OBJECT
public:
    using KQIVStyle::polish;
    // Would hide the base's other overloads of polish without the using-declaration.
    void polish(QWidget *widget) override;
    void unpolish(QWidget *widget) override;
    void drawPrimitive(
        PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    void drawControl(
        ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override;
    QSize sizeFromContents(
        ContentsType type, const QStyleOption *option, const QSize &size, const QWidget *widget) const override;

protected:
    // drawControl calls these two, the shape before the label. Later looks replace them and leave
    // the choice of parts alone.
    virtual void drawTabShape(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const;
    virtual void drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const;
};

class KxVynTabWidgetStyle_2013 : public KxVynTabWidgetStyle {
    Q_OBJECT
public:
    void drawPrimitive(
        PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override;

protected:
    void drawTabShape(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const override;
    void drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const override;
    /// False where the plain base fits better.
    virtual bool drawTabBarBase(QPainter *painter, const QStyleOption *option, const KxVynTabWidget *widget) const;
    // Used for the line along the strip and for the marks of the tabs, so a new value changes
    // both.
    virtual int barLineWidth() const { return 2; }
};

// The 2013 look with thinner lines, a bold label in front and no hover colour for labels.
class KxVynTabWidgetStyle_2016 : public KxVynTabWidgetStyle_2013 {
    Q_OBJECT
protected:
    void drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const override;
    int barLineWidth() const override { return 1; }
};

/// The tabs stand in the middle, without any frame.
class KxVynTabWidgetStyle_2018 : public KxVynTabWidgetStyle_2013 {
    Q_OBJECT
public:
    void drawPrimitive(
        PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override;

protected:
    // Empty, because drawTabLabel draws the line that marks a tab.
    void drawTabShape(const QStyleOptionTab &, QPainter *, const QWidget *) const override { }
    void drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const override;
    bool drawTabBarBase(QPainter *, const QStyleOption *, const KxVynTabWidget *) const override { return true; }
    int barLineWidth() const override { return 0; }
};
