#pragma once
// The shapes of a page, as elements of its shape tree.
#include "core/base/units.h"
#include "modules/pptreader/shape_options.h"
#include "modules/pptreader/text.h"

#include <QRectF>

namespace ppt {

constexpr double kEmuPerUnit = EmuPerInch / 576;

/// What a placeholder waits for, and where it stands in the order of its page.
struct PlaceholderMark {
    const char *type = nullptr; ///< null: no placeholder. Empty: it takes anything
    int index = 0;
    const char *size = "";
    bool isVertical = false;

    explicit operator bool() const { return type; }
    bool isFooter() const; ///< or a date, a number, a header
    bool isOfText() const; ///< a title, a body, a footer
};

/// One drawn shape as the file has it.
struct Shape {
    explicit Shape(const Record &record);

    Record record;
    int type = 0;
    uint32_t number = 0, flags = 0;
    VynShapePropDataImpl options;
    QRectF place; ///< units of the page
    QRectF drawn; ///< the same in those of the group around it
    PlaceholderMark placeholder;

    enum Flag : uint32_t { Group = 1, Deleted = 8, FlipsAcross = 0x40, FlipsDown = 0x80, Connector = 0x100 };
    bool has(Flag flag) const { return flags & flag; }
    Record client() const { return record.find(RtClientData); }
    Text text(const Page &page) const;
    /// From the lengths of the group around it to those of the page.
    void moveInto(const Shape &group);
    /// Clockwise, after mirroring.
    double degrees() const;
    /// Of a group: where its members are.
    QRectF space() const;
};

/// What the shapes of a page need to know.
struct PageShapes {
    const Page &page;
    TextStyles styles; ///< of the master
    QHash<int, QRectF> inheritedPlaces; ///< of placeholders, by index, that needn't be repeated
    bool isLayout = false; ///< placeholders give formats, not texts
    bool isWithoutPlaceholders = false;
    QHash<int, PlaceholderMark> marks = {}; ///< of the layout's placeholders, by the numbers that later versions gave them
    QSet<int> coloured = {}; ///< placeholders, by index, whose texts have a colour of their own on the layout
    std::vector<Shape> above = {}; ///< placeholders of the master that nothing on the layout covers
    QHash<int, LevelFormat> footerFormats = {}; ///< by index, that needn't be repeated
};

/// The shapes that lie directly on a page, without groups.
std::vector<Shape> placeholdersOf(const Page &page);
/// p:spTree with all of them, and what else lies above or below. Behind it what add-ons have written down, and the controls.
void writeShapeTree(Part &part, const PageShapes &shapes, const std::function<void()> &writeAbove = {}, const std::function<void()> &writeBelow = {});
/// Shadows of texts have to stand out against this page's background.
void standOn(Part &part, const Page &page);
/// p:bg, when the page has a background of its own.
void writeBackground(Part &part, const Page &page);
/// An element p:sp of a placeholder that has nothing of its own.
void writePlaceholder(Part &part, const PlaceholderMark &mark, const std::function<void()> &writeText);
void writePlace(xml::Writer &w, const char *name, const QRectF &place);
/// The same with rotation and mirroring.
void writeTransform(xml::Writer &w, const char *name, const Shape &shape);
void startTree(xml::Writer &w);
/// p:nvPr of a shape that has only this.
void writePlaceholderMark(xml::Writer &w, const PlaceholderMark &mark);
/// Markup of what the records can't hold: the place that the shape takes, a film or sound, and more.
struct KeptRole {
    QByteArray placeholder, medium, extensions;
};
/// p:nvPr with its placeholder, the film or sound that it plays, and its tags.
void writeRole(Part &part, const Shape &shape, const KeptRole &kept = {});
/// p:cNvPr with name, description and what a click does.
void writeProperties(Part &part, const Shape &shape, const QString &title = {}, const QByteArray &extensions = {});
/// p:cNvCxnSpPr with what the connector is docked to.
void writeConnectorRole(Part &part, const Shape &shape, const QByteArray &locks = {});
void writePicture(Part &part, const Shape &shape, const QString &picture);

}
