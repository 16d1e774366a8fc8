#pragma once
// The formats of a drawn shape, which a file holds as numbered properties.
#include "modules/pptreader/shape_options.h"
#include "modules/pptwriter/content_tree.h"
#include "modules/pptwriter/record_writer.h"

#include <map>

namespace ppt {

class ShapeFormats {
public:
    void set(int option, int64_t value) { m_values[option] = { uint32_t(value), {} }; }
    void setText(int option, const QString &text);
    void setData(int option, const QByteArray &data) { m_values[option] = { 0, data }; }
    /// Sets a switch and says that it counts.
    void turn(int option, int bit, bool isOn);

    /// Those that the oldest programs know, and others in a record of their own.
    void write(RecordWriter &out) const;

private:
    struct Value {
        uint32_t number = 0;
        QByteArray data;
    };
    std::map<int, Value> m_values;
};

/// An array as a property holds it.
QByteArray arrayOf(int count, int elementSize, const QByteArray &elements);

/// `pictureOf`: the number of a picture in the file, by its place in the document's list; 0 when it can't be shown.
using PictureNumbers = std::function<int(int index)>;
void addFormats(ShapeFormats &formats, const ContentNode &shape, const PictureNumbers &pictureOf);
/// Letters that are stretched to the form of the shape.
void addArtText(ShapeFormats &formats, const ContentNode &text);
/// Answers its number among the forms that old files know; others are an outline.
int addForm(ShapeFormats &formats, const ContentNode &shape);

}
