/*
 * Gives tests a presentation with one slide, the script collection of that slide's shapes, and
 * helpers that add boxes, build ranges and read back what changed. SetUp runs first, and the
 * helpers depend on the presentation and collection that it leaves behind. Shapes are made through
 * the script interfaces, while markup() and lastStep() read the document and its undo list, so a
 * test can compare both sides of a call.
 */
#pragma once
// A slide and its shapes as scripts see them, for tests.
#include "core/api/enums.h"
#include "core/base/variant.h"
#include "core/drawing/shape_tree.h"
#include "core/markup/dml.h"
#include "core/text/font_table.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QBuffer>
#include <QImage>
#include <QtEndian>
#include <gtest/gtest.h>

/// A tenth of a second of silence.
inline QByteArray silence()
{
    // The width of a field comes from the type of the argument, so the casts to quint16 and
    // quint32 below decide the layout of the header.
    const auto number = [](auto value) {
        const auto little = qToLittleEndian(value);
        return QByteArray(reinterpret_cast<const char *>(&little), sizeof little);
    };
    // 800 samples of one byte at 8000 a second last 0.1 s; 0x80 is the middle of unsigned 8-bit
    // sound, hence silent.
    const QByteArray samples(800, char(0x80));
    // The first size counts what follows it: 36 bytes of header and 800 of samples, so 836.
    return "RIFF" + number(quint32(36 + samples.size())) + "WAVEfmt " + number(quint32(16)) + number(quint16(1)) + number(quint16(1))
        + number(quint32(8000)) + number(quint32(8000)) + number(quint16(1)) + number(quint16(8)) + "data" + number(quint32(samples.size()))
        + samples;
}

class ShapesTest : public testing::Test {
protected:
    void SetUp() override
    {
        presentation = program.addPresentation();
        // A fatal failure here leaves SetUp before the collection is made, and the test body is
        // not run.
        ASSERT_TRUE(presentation && SUCCEEDED(presentation->ensureFirstSlide()));
        createShapes(presentation, slide()->getShapeTree(), shapes.put());
    }
    ISlide *slide() { return presentation->coreDocument()->slides()->item(0); }

    zbase::tv_stdptr<vynoldapi::Shape> box(float left = 100, float top = 100, float width = 100, float height = 50)
    {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        // EXPECT rather than ASSERT, because a function that returns a value can't contain an
        // ASSERT.
        EXPECT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), left, top, width, height, shape.put()));
        return shape;
    }
    // Numbers are places in the slide's collection, counted from 1, whereas childAt() counts from
    // 0.
    zbase::tv_stdptr<vynoldapi::ShapeRange> range(std::initializer_list<int> numbers)
    {
        SAFEARRAY *array = SafeArrayCreateVector(VT_I4, 0, uint32_t(numbers.size()));
        int32_t i = 0;
        for (const int32_t number : numbers) {
            SafeArrayPutElement(array, &i, &number);
            ++i;
        }
        KVariant index;
        index.vt = VT_ARRAY | VT_I4;
        index.parray = array;
        zbase::tv_stdptr<vynoldapi::ShapeRange> range;
        EXPECT_EQ(S_OK, shapes->Range(index, range.put()));
        return range;
    }
    /// Everything that is saved of the slide's shapes.
    QByteArray markup()
    {
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        opc::PackageWriter package(&buffer);
        zbase::tv_stdptr<IKFontTable> fonts;
        presentation->coreDocument()->getFontTable(fonts.put());
        xml::Writer writer;
        // Only the XML is returned. The package goes into a buffer that is dropped.
        dml::WriteContext context { writer, &package, "ppt/slides/slide1.xml", {}, fonts.get() };
        dml::writeShapes(context, "p:spTree", slide()->getShapeTree());
        return writer.finish();
    }
    QString lastStep()
    {
        BSTR *names = nullptr;
        int count = 0;
        // Asks for one name at most. With an empty list the count stays 0 and the answer is an
        // empty string.
        presentation->undo().GetUndoList(&names, 1, &count);
        const QString name = count ? bstrToQString(names[0]) : QString();
        for (int i = 0; i < count; ++i)
            SysFreeString(names[i]);
        free(names);
        return name;
    }
    QString picture()
    {
        const QString path = program.file("picture.png");
        QImage image(192, 96, QImage::Format_RGB32);
        // 3780 dots per metre are 96 per inch, so 192 by 96 pixels have a natural size of 144 by
        // 72 points.
        image.setDotsPerMeterX(3780);
        image.setDotsPerMeterY(3780);
        image.fill(Qt::red);
        image.save(path);
        return path;
    }

    // Members are destroyed in reverse order, so the collection is released before the program
    // goes.
    TestProgram program;
    KVPresentation *presentation = nullptr;
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
};
