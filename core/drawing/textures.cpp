/*
 * Translates between the numbers of the ready-made textures, their names, their files and loaded
 * pictures, and makes fills from pictures. One table is behind all of it: a texture's number is
 * its row plus one, and its name is also the name of its file. createTexture marks a picture with
 * usage and name, so that textureOf can later tell the number without comparing contents.
 */
#include "core/drawing/textures.h"

#include "core/base/strings.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/paint/variant_image.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"

#include <QFile>
#include <QFileInfo>

namespace drawing {

// The order of the rows is the numbering, so moving a row changes which texture a number means.
// The first column also leads to the file: number 1 is row 0, "pane1" and thus pane1.jpg. The
// second column is only for display.
static const struct {
    const char *name;
    NamedText shown;
} kTextures[TextureCount] = {
    { "pane1", "Pane1" },
    { "pane2", "Pane2" },
    { "traditional1", "Traditional1" },
    { "traditional2", "Traditional2" },
    { "crossband", "Crossband" },
    { "animal_skin", "Leather" },
    { "coarse_cloth", "Coarse Cloth" },
    { "talvane", "Talvane" },
    { "paper1", "Paper1" },
    { "paper2", "Paper2" },
    { "pane_woven", "Pane Woven" },
    { "old_cottonfabric", "Old Cotton Fabric" },
    { "star_sky", "Starry Sky" },
    { "colored_paper1", "Colored Paper 1" },
    { "colored_paper2", "Colored Paper 2" },
    { "colored_paper3", "Colored Paper 3" },
    { "weave", "Weave" },
    { "nap_list", "Flannelette List" },
    { "fell", "Fell" },
    { "water", "Water" },
    { "earth1", "Earth1" },
    { "earth2", "Earth2" },
    { "circle", "Radialized Pattern" },
    { "twine", "Twine" },
};

// Compares exactly, with upper and lower case distinct. Numbers found are 1 or more, so callers
// test for > 0.
static int numberOf(const QString &name)
{
    for (int i = 0; i < TextureCount; ++i) {
        if (name == QLatin1String(kTextures[i].name))
            return i + 1;
    }
    return -2;
}

QString presetTextureName(int texture)
{
    return texture >= 1 && texture <= TextureCount ? QLatin1String(kTextures[texture - 1].name) : QString();
}

QString presetTextureDisplayName(const QString &name)
{
    const int number = numberOf(name);
    return number > 0 ? kTextures[number - 1].shown.text() : QString();
}

QString textureFile(int texture)
{
    WCHAR path[1024] = {};
    const QString name = presetTextureName(texture) + QStringLiteral(".jpg");
    return FAILED(_zav_GetFilePath(ResourceTexture, wstr(name), path, int(std::size(path)))) ? QString() : toQString(path);
}

int textureOf(const IKBlipAtom *picture)
{
    if (!picture)
        return -2;
    // Other people's files may have the name of ours.
    const int named = picture->usage() == BlipUserTexture ? -2 : numberOf(QFileInfo(picture->fileName()).completeBaseName());
    const zbase::ByteSourcePtr bytes = picture->source();
    // A known name settles it without reading files. With no bytes to compare, named is -2 here.
    if (named > 0 || !bytes)
        return named;
    for (int texture = 1; texture <= TextureCount; ++texture) {
        QFile file(textureFile(texture));
        // Comparing the sizes first spares opening and reading files that can't be equal.
        if (file.size() == bytes->size() && file.open(QIODevice::ReadOnly) && file.readAll() == bytes->read())
            return texture;
    }
    return -2;
}

HRESULT createTexture(IKPictureStore *pictures, int texture, IKBlipAtom **out)
{
    constexpr int FileOfThisComputer = 1;
    const QString file = textureFile(texture);
    const HRESULT hr = pictures && !file.isEmpty() ? pictures->createFromFile(FileOfThisComputer, file, out) : E_FAIL;
    // The picture is touched only after success. Its name is set without an extension, as the
    // table has it.
    if (FAILED(hr))
        return hr;
    (*out)->setUsage(BlipBuiltInTexture);
    (*out)->setFileName(presetTextureName(texture));
    return hr;
}

static Color meanColor(const zpt::VariantImage &image)
{
    // In this format each pixel is one QRgb whose colours aren't multiplied by alpha, so they can
    // be summed as they are.
    const QImage pixels = image.toImage({ 50, 50 }).convertToFormat(QImage::Format_ARGB32);
    double sums[3] = {}, count = 0;
    for (int y = 0; y < pixels.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(pixels.constScanLine(y));
        for (int x = 0; x < pixels.width(); ++x) {
            // Wholly transparent pixels have no visible colour and don't count; half transparent
            // ones count in full.
            if (!qAlpha(line[x]))
                continue;
            sums[0] += qRed(line[x]), sums[1] += qGreen(line[x]), sums[2] += qBlue(line[x]);
            ++count;
        }
    }
    // No visible pixel gives an empty colour and avoids dividing by zero. Otherwise reds of 10, 20
    // and 20 give 16.67, rounded to 17.
    if (!count)
        return {};
    return Color::fromQColor(QColor(qRound(sums[0] / count), qRound(sums[1] / count), qRound(sums[2] / count)));
}

// The picture must not be null, as its image is asked for here. A picture with an alpha channel
// gets no mean colour, and the fill then keeps the colour it began with.
Fill filledWith(IKBlipAtom *picture, bool tiled)
{
    Fill fill(FillPicture);
    fill.setBlip(Blip(picture));
    fill.setStretched(!tiled);
    fill.setRotateWithShape(true);
    const Color color = picture->image().hasAlphaChannel() ? Color() : meanColor(picture->image());
    if (!color.isEmpty())
        fill.setColor(color);
    return fill;
}

}
