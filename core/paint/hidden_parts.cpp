/*
 * Empties what lies outside a form, in a decoded picture or straight in the data of a JPEG. Both
 * ways ask keptCells() for a coarse map in which 0 marks a cell to empty. The one for images
 * paints over runs of such cells; the one for JPEG sets the coefficients of such blocks to zero
 * and writes the others as they were, without going through pixels.
 */
#include "core/paint/hidden_parts.h"

#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdio>
#include <cstring>

#include <jpeglib.h>

namespace zpt {

/// Which cells of a picture stay; 0 for the others.
static QImage keptCells(const QSize &picture, const QPainterPath &form, const QSize &count, const QSizeF &cell)
{
    // Readers that make pictures smaller mix neighbours into the edges.
    constexpr double LeastRim = 16, ShareOfRim = 1.0 / 64;
    // A picture of 4000 x 3000 gets a rim of 62.5 pixels, one of 640 x 480 the least, 16.
    const double rim = std::max(LeastRim, ShareOfRim * std::max(picture.width(), picture.height()));
    QImage cells(count, QImage::Format_Grayscale8);
    cells.fill(0);
    {
        QPainter painter(&cells);
        // Smooth edges give a cell that the form covers in part a shade between black and white,
        // and whatever isn't 0 stays.
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(1 / cell.width(), 1 / cell.height());
        painter.fillPath(form, Qt::white);
    }
    // A pen of that width would take seconds for a form of many points.
    const int wanted = int(std::ceil(rim / std::min(cell.width(), cell.height())));
    // Widens the kept cells by laying shifted copies over them. A step is never wider than what
    // has already grown, so the copies leave no gaps: 8 cells take the steps 1, 2, 4 and 1.
    for (int reached = 0, step = 0; reached < wanted; reached += step) {
        step = std::min(reached + 1, wanted - reached);
        // The copies must come from the state before this round, or the cells would grow further
        // with each drawing.
        const QImage narrow = cells.copy();
        QPainter painter(&cells);
        painter.setCompositionMode(QPainter::CompositionMode_Lighten);
        for (const int x : { -step, 0, step }) {
            for (const int y : { -step, 0, step })
                painter.drawImage(x, y, narrow);
        }
    }
    return cells;
}

QImage withoutHiddenParts(const QImage &picture, const QPainterPath &form)
{
    constexpr int Cell = 8;
    // Rounded up, so that a narrow rest at the right or bottom has a cell too: 20 pixels make 3.
    const QSize count((picture.width() + Cell - 1) / Cell, (picture.height() + Cell - 1) / Cell);
    const QImage kept = keptCells(picture.size(), form, count, { Cell, Cell });
    QImage shown = picture;
    QPainter painter;
    for (int y = 0; y < count.height(); ++y) {
        const uchar *line = kept.constScanLine(y), *const end = line + count.width();
        for (const uchar *from = std::find(line, end, 0), *to = from; from != end; from = std::find(to, end, 0)) {
            to = std::find_if(from, end, [](uchar cell) { return cell; });
            // Begun at the first hidden run, as painting on it detaches the image from the data it
            // shares with the original.
            if (!painter.isActive()) {
                painter.begin(&shown);
                painter.setCompositionMode(shown.hasAlphaChannel() ? QPainter::CompositionMode_Clear : QPainter::CompositionMode_Source); // shadows stay of one colour
            }
            painter.fillRect(int(from - line) * Cell, y * Cell, int(to - from) * Cell, Cell, Qt::gray);
        }
    }
    return shown;
}

namespace {

// The library knows the base alone; error_exit casts back to reach the place to jump to.
struct Failure : jpeg_error_mgr {
    jmp_buf way;
};

/// The library's own tells where its bytes are only when all went well.
struct Target : jpeg_destination_mgr {
    Target()
        : jpeg_destination_mgr()
    {
        init_destination = [](j_compress_ptr photo) { static_cast<Target *>(photo->dest)->begin(); };
        // The library calls this when the room is full, so all of it is taken, whatever
        // free_in_buffer says.
        empty_output_buffer = [](j_compress_ptr photo) -> boolean { return static_cast<Target *>(photo->dest)->take(Room), TRUE; };
        term_destination = [](j_compress_ptr photo) {
            auto *target = static_cast<Target *>(photo->dest);
            // The last piece is seldom full: with 1000 bytes free, 64536 are taken.
            target->take(Room - int(target->free_in_buffer));
        };
    }
    QByteArray bytes;

private:
    static constexpr int Room = 1 << 16;
    void begin()
    {
        next_output_byte = m_room;
        free_in_buffer = Room;
    }
    void take(int size)
    {
        bytes.append(reinterpret_cast<const char *>(m_room), size);
        begin();
    }
    JOCTET m_room[Room];
};

/// Blocks of nothing are grey.
void emptyBlocks(jpeg_decompress_struct &photo, jvirt_barray_ptr *blocks, const QPainterPath &form)
{
    const QSize size(int(photo.image_width), int(photo.image_height));
    for (int i = 0; i < photo.num_components; ++i) {
        const jpeg_component_info &channel = photo.comp_info[i];
        const QSize count(int(channel.width_in_blocks), int(channel.height_in_blocks));
        // A channel with fewer samples has blocks that cover more of the picture: with factors of
        // 2 for the first and 1 for this one, 8 * 2 / 1 = 16 pixels.
        const QSizeF cell(double(DCTSIZE) * photo.max_h_samp_factor / channel.h_samp_factor, double(DCTSIZE) * photo.max_v_samp_factor / channel.v_samp_factor);
        const QImage kept = keptCells(size, form, count, cell);
        for (int y = 0; y < count.height(); ++y) {
            // The last TRUE announces changes, so that the library keeps them if it moves the rows
            // out of memory.
            JBLOCKROW row = photo.mem->access_virt_barray(reinterpret_cast<j_common_ptr>(&photo), blocks[i], JDIMENSION(y), 1, TRUE)[0];
            for (int x = 0; x < count.width(); ++x) {
                if (!kept.constScanLine(y)[x])
                    std::memset(row[x], 0, sizeof(JBLOCK));
            }
        }
    }
}

}

QByteArray withoutHiddenParts(const QByteArray &jpeg, const QPainterPath &form)
{
    jpeg_decompress_struct photo {};
    // Zeros let the destroy calls at the end pass over a structure whose creation failed.
    jpeg_compress_struct shown {};
    Failure failure;
    Target target;
    // Fills in all handlers, so the two replaced below must come after it.
    photo.err = shown.err = jpeg_std_error(&failure);
    failure.error_exit = [](j_common_ptr which) { std::longjmp(static_cast<Failure *>(which->err)->way, 1); };
    failure.emit_message = [](j_common_ptr which, int level) {
        if (level < 0) // damaged
            which->err->error_exit(which);
    };
    // A failure jumps back here with 1, which makes isDone false and drops the bytes gathered so
    // far.
    const bool isDone = !setjmp(failure.way) && [&] {
        jpeg_create_decompress(&photo);
        jpeg_create_compress(&shown);
        // Set after jpeg_create_compress(), which clears the structure.
        shown.dest = &target;
        jpeg_mem_src(&photo, reinterpret_cast<const unsigned char *>(jpeg.constData()), size_t(jpeg.size()));
        jpeg_read_header(&photo, TRUE);
        jvirt_barray_ptr *blocks = jpeg_read_coefficients(&photo);
        emptyBlocks(photo, blocks, form);
        jpeg_copy_critical_parameters(&photo, &shown);
        shown.optimize_coding = TRUE;
        if (photo.progressive_mode)
            jpeg_simple_progression(&shown);
        // The blocks belong to photo and are read while jpeg_finish_compress() runs, so photo has
        // to live until then.
        jpeg_write_coefficients(&shown, blocks);
        jpeg_finish_compress(&shown);
        return true;
    }();
    jpeg_destroy_compress(&shown);
    jpeg_destroy_decompress(&photo);
    return isDone ? target.bytes : QByteArray();
}

}
