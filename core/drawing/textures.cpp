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

static const struct {
    const char *name;
    NamedText shown;
} kTextures[TextureCount] = {
    { "pane1", { "zav_drawing", "Pane1", "DRAWINGSTR_TRANSFER_PANE1" } },
    { "pane2", { "zav_drawing", "Pane2", "DRAWINGSTR_TRANSFER_PANE2" } },
    { "traditional1", { "zav_drawing", "Traditional1", "DRAWINGSTR_TRANSFER_TRADITIONAL1" } },
    { "traditional2", { "zav_drawing", "Traditional2", "DRAWINGSTR_TRANSFER_TRADITIONAL2" } },
    { "crossband", { "zav_drawing", "Crossband", "DRAWINGSTR_TRANSFER_CROSSBAND" } },
    { "animal_skin", { "zav_drawing", "Leather", "DRAWINGSTR_TRANSFER_ANIMAL_SKIN" } },
    { "coarse_cloth", { "zav_drawing", "Coarse Cloth", "DRAWINGSTR_TRANSFER_COARSE_CLOTH" } },
    { "talvane", { "zav_drawing", "Talvane", "DRAWINGSTR_TRANSFER_TALVANE" } },
    { "paper1", { "zav_drawing", "Paper1", "DRAWINGSTR_TRANSFER_PAPER1" } },
    { "paper2", { "zav_drawing", "Paper2", "DRAWINGSTR_TRANSFER_PAPER2" } },
    { "pane_woven", { "zav_drawing", "Pane Woven", "DRAWINGSTR_TRANSFER_PANE_WOVEN" } },
    { "old_cottonfabric", { "zav_drawing", "Old Cotton Fabric", "DRAWINGSTR_TRANSFER_OLD_COTTONFABRIC" } },
    { "star_sky", { "zav_drawing", "Starry Sky", "DRAWINGSTR_TRANSFER_STAR_SKY" } },
    { "colored_paper1", { "zav_drawing", "Colored Paper 1", "DRAWINGSTR_TRANSFER_COLORED_PAPER1" } },
    { "colored_paper2", { "zav_drawing", "Colored Paper 2", "DRAWINGSTR_TRANSFER_COLORED_PAPER2" } },
    { "colored_paper3", { "zav_drawing", "Colored Paper 3", "DRAWINGSTR_TRANSFER_COLORED_PAPER3" } },
    { "weave", { "zav_drawing", "Weave", "DRAWINGSTR_TRANSFER_WEAVE" } },
    { "nap_list", { "zav_drawing", "Flannelette List", "DRAWINGSTR_TRANSFER_NAP_LIST" } },
    { "fell", { "zav_drawing", "Fell", "DRAWINGSTR_TRANSFER_FELL" } },
    { "water", { "zav_drawing", "Water", "DRAWINGSTR_TRANSFER_WATER" } },
    { "earth1", { "zav_drawing", "Earth1", "DRAWINGSTR_TRANSFER_EARTH1" } },
    { "earth2", { "zav_drawing", "Earth2", "DRAWINGSTR_TRANSFER_EARTH2" } },
    { "circle", { "zav_drawing", "Radialized Pattern", "DRAWINGSTR_TRANSFER_CIRCLE" } },
    { "twine", { "zav_drawing", "Twine", "DRAWINGSTR_TRANSFER_TWINE" } },
};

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
    const int named = numberOf(QFileInfo(picture->fileName()).completeBaseName());
    const zbase::ByteSourcePtr bytes = picture->source();
    if (named > 0 || !bytes)
        return named;
    for (int texture = 1; texture <= TextureCount; ++texture) {
        QFile file(textureFile(texture));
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
    if (FAILED(hr))
        return hr;
    (*out)->setUsage(BlipBuiltInTexture);
    (*out)->setFileName(presetTextureName(texture));
    return hr;
}

static Color meanColor(const zpt::VariantImage &image)
{
    const QImage pixels = image.toImage({ 50, 50 }).convertToFormat(QImage::Format_ARGB32);
    double sums[3] = {}, count = 0;
    for (int y = 0; y < pixels.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(pixels.constScanLine(y));
        for (int x = 0; x < pixels.width(); ++x) {
            if (!qAlpha(line[x]))
                continue;
            sums[0] += qRed(line[x]), sums[1] += qGreen(line[x]), sums[2] += qBlue(line[x]);
            ++count;
        }
    }
    if (!count)
        return {};
    return Color::fromQColor(QColor(qRound(sums[0] / count), qRound(sums[1] / count), qRound(sums[2] / count)));
}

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
