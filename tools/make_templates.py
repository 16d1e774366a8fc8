#!/usr/bin/env python3
"""Makes the objects of new presentations below resources/templates: theme, masters, layouts, blank document.

Run it after a change of the tables in this file; the results are kept under version control.
"""
import math
import pathlib
import re
import zipfile

TEMPLATES = pathlib.Path(__file__).resolve().parent.parent / "resources" / "templates"
OBJECTS = TEMPLATES / "Vyn Default Object"

NAMESPACES = ('xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" '
              'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" '
              'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"')
HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
RELATION = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/"
CONTENT = "application/vnd.openxmlformats-officedocument."

# Look. Colours hold 4.5:1 against the background they are meant for.
COLORS = [("dk1", "1F2933"), ("lt1", "FFFFFF"), ("dk2", "243B53"), ("lt2", "F2F5F7"),
          ("accent1", "2B7A8C"), ("accent2", "AE6208"), ("accent3", "5474B1"), ("accent4", "53803D"),
          ("accent5", "BD5167"), ("accent6", "8464A8"), ("hlink", "1D6FB8"), ("folHlink", "75579B")]
FONT = '<a:latin typeface="Carlito" panose="020F0502020204030204" pitchFamily="34" charset="0"/>'
SCRIPT_FONTS = [("Jpan", "Noto Sans CJK JP"), ("Hang", "Noto Sans CJK KR"), ("Hans", "Noto Sans CJK SC"),
                ("Hant", "Noto Sans CJK TC")]
MUTED = '<a:solidFill><a:schemeClr val="tx1"><a:lumMod val="75000"/><a:lumOff val="25000"/></a:schemeClr></a:solidFill>'

PROMPTS = {"title": ["Click to edit Master title style"], "subTitle": ["Click to edit Master subtitle style"],
           "caption": ["Click to edit Master text styles"],
           "body": ["Click to edit Master text styles", "Second level", "Third level", "Fourth level", "Fifth level"]}

# Places in EMU on a slide of 12192000 x 6858000.
SLIDE = (12192000, 6858000)
TITLE = (838200, 365125, 10515600, 1325563)
BODY = (838200, 1825625, 10515600, 4351338)
LEFT, RIGHT = (838200, 1825625, 5181600, 4351338), (6172200, 1825625, 5181600, 4351338)
TOP, BOTTOM = (838200, 1825625, 10515600, 2098675), (838200, 4078288, 10515600, 2098675)


# The designs to choose from: colours in the order of the theme (white words hold 4.5:1 on each accent, links on both
# backgrounds that the design begins with; elsewhere the program suits them), fonts for headings
# and texts (such as have twins of the same widths everywhere, so that nobody misses them), what the background is
# (bg1 or dk1, then texts are light), shapes behind everything, and the title slide.
# Shapes: form, rectangle in thousandths of the slide, colour, opacity in per cent. They leave the places of the
# placeholders and footers alone.
# Title slides: rectangles of title and subtitle, alignment, whether this slide is dark in a light design, shapes in place
# of the others, and the colour of footers that stand on them.
DESIGNS = {
    "Plain": ("000000 FFFFFF 44546A E7E6E6 4472C4 BB5908 6B6B6B 946F0A 2F6FA6 43791A 0563C1 954F72",
              "Calibri Light", "Calibri", False, [],
              ((69, 180, 862, 400), (69, 640, 862, 200), "l", False, [("rect", 76, 602, 100, 8, "accent1", 100)])),
    "Harbour": ("12263A FFFFFF 1B4965 E8F1F5 1B6CA8 08837E AB6402 5F7982 C35039 5E548E 1B6CA8 5E548E",
                "Calibri", "Calibri", False,
                [("rect", 0, 0, 34, 1000, "accent1", 100), ("rect", 34, 0, 8, 1000, "accent2", 100)],
                ((100, 180, 800, 400), (100, 620, 800, 200), "l", True,
                 [("rect", 0, 0, 1000, 1000, "bg2", 100), ("rect", 0, 0, 34, 1000, "accent1", 100),
                  ("rect", 34, 0, 8, 1000, "accent2", 100)])),
    "Meadow": ("161E16 FFFFFF 2F4B2F EFF4E8 478235 976D04 6C7954 5A7D60 9B5D3F 3D6B6B 2E7D32 6D4C41",
               "Cambria", "Calibri", False,
               [("rect", 0, 985, 1000, 15, "accent1", 60), ("rect", 0, 985, 400, 15, "accent2", 60)],
               ((125, 100, 750, 300), (125, 420, 750, 160), "ctr", False,
                [("ellipse", -250, 640, 900, 900, "accent2", 35), ("ellipse", 300, 690, 1100, 900, "accent1", 30),
                 ("ellipse", -300, 840, 1600, 1000, "bg1", 100), ("ellipse", -300, 840, 1600, 1000, "accent1", 25)], "tx1")),
    "Brick": ("2B2220 FFFFFF 5A2E26 F6EEE9 B5452F AF6105 8D6A5B 936D4B 556B7A 5F6A36 B5452F 7A5C61",
              "Cambria", "Calibri", False,
              [("rect", 0, 0, 500, 35, "accent1", 100), ("rect", 500, 0, 300, 35, "accent2", 100),
               ("rect", 800, 0, 200, 35, "accent4", 100)],
              ((69, 120, 862, 400), (69, 640, 862, 200), "l", True,
               [("rect", 0, 0, 1000, 1000, "bg2", 100), ("rect", 0, 0, 1000, 560, "accent1", 100), ("rect", 0, 560, 600, 30, "accent2", 100),
                ("rect", 600, 560, 400, 30, "accent4", 100)])),
    "Orchid": ("241B2F FFFFFF 4A3267 F3EFF8 7B4FA6 B74F90 506CDB A76520 01818D 6E606C 5C4AA8 8E5C8E",
               "Arial", "Arial", False,
               [("ellipse", 927, -130, 146, 259, "accent2", 25), ("ellipse", 956, -78, 88, 156, "accent1", 35)],
               ((69, 180, 560, 400), (69, 620, 560, 200), "l", False,
                [("ellipse", 660, -160, 560, 996, "accent2", 25), ("ellipse", 800, 180, 330, 587, "accent1", 35)])),
    "Sand": ("2A2419 FFFDF8 6B5B3E F5EEDC 8F6E38 537069 AB6040 8A6712 6F6758 5F7470 826637 7A6868",
             "Cambria", "Cambria", False,
             [("rect", 0, 0, 1000, 1000, "bg2", 100), ("rect", 8, 15, 984, 970, "bg1", 100)],
             ((125, 200, 750, 330), (125, 590, 750, 180), "ctr", False,
              [("rect", 0, 0, 1000, 1000, "bg2", 100), ("rect", 40, 71, 920, 844, "bg1", 100),
               ("rect", 430, 555, 140, 5, "accent1", 100)])),
    "Graphite": ("1D2127 FFFFFF 2F353D D9DEE5 207AB5 9A6D06 1A8460 C25041 8167B2 64778A 7FC4F5 C7B2EC",
                 "Arial", "Arial", True, [("rect", 0, 90, 20, 120, "accent1", 100), ("rect", 0, 985, 1000, 15, "accent1", 60)],
                 ((100, 240, 800, 300), (100, 560, 800, 160), "l", False,
                  [("rect", 69, 250, 12, 470, "accent1", 100), ("rect", 0, 985, 1000, 15, "accent1", 60)])),
    "Midnight": ("0B1B3A FFFFFF 142C5C D6E2F5 057EA7 9A6C03 0A8658 CB464A 8062CD 5278A1 7FD0F0 C9B8FF",
                 "Calibri", "Calibri", True,
                 [("ellipse", 927, -130, 146, 259, "bg2", 100), ("ellipse", 966, 35, 12, 21, "accent2", 100)],
                 ((69, 200, 560, 360), (69, 590, 560, 200), "l", False,
                  [("crescent", 660, 150, 340, 604, "bg2", 100),
                   ("ellipse", 850, 300, 16, 28, "accent2", 100), ("ellipse", 920, 180, 8, 14, "tx2", 60),
                   ("ellipse", 800, 520, 8, 14, "tx2", 60)])),
    "Pine": ("0C2620 FFFFFF 1C4A40 F0F7F3 20845E 907002 3E8075 B15E31 6C7C16 557D70 9BE0C4 D7CFA1",
             "Cambria", "Calibri", True,
             [("triangle", 936, 800, 40, 200, "bg2", 100), ("triangle", 956, 860, 44, 140, "accent1", 60)],
             ((69, 110, 862, 280), (69, 420, 480, 200), "l", False,
              [("triangle", 540, 520, 290, 390, "bg2", 60), ("triangle", 700, 440, 300, 470, "accent1", 60),
               ("triangle", 640, 680, 200, 230, "bg2", 100), ("rect", 0, 908, 1000, 92, "bg2", 100)])),
    "Paper": ("222222 FFFFFF 555555 F2F2F2 333333 757575 B23327 5F6B73 8A5A44 1F4E79 1F4E79 6B5B73",
              "Times New Roman", "Arial", False,
              [("rect", 69, 247, 862, 2, "accent1", 100), ("rect", 69, 252, 862, 1, "accent1", 100)],
              ((125, 260, 750, 300), (125, 640, 750, 160), "ctr", False,
               [("rect", 69, 230, 862, 2, "accent1", 100), ("rect", 69, 235, 862, 1, "accent1", 100),
                ("rect", 69, 600, 862, 1, "accent1", 100), ("rect", 69, 604, 862, 2, "accent1", 100)])),
}


def corner(column, row):
    """One of four equal places below the title."""
    return (column[0], row[1], column[2], row[3])


def ph(kind, index=None, place=None, size=None, vertical=False, text=None, body="", styles=""):
    """A placeholder: type, index, rectangle (None: the master's), prompt, frame properties and list style."""
    return dict(kind=kind, index=index, place=place, size=size, vertical=vertical, text=text, body=body, styles=styles)


def levels(sizes, plain=False, extra=""):
    """List-style levels with the given sizes in points; plain ones have neither bullet nor indent."""
    result = ""
    for n in range(1, 10):
        size = sizes[min(n, len(sizes)) - 1]
        indent = f' marL="{457200 * (n - 1)}" indent="0"' if plain else ""
        bullet = "<a:buNone/>" if plain else ""
        result += f'<a:lvl{n}pPr{indent}>{bullet}<a:defRPr sz="{size * 100}"{extra}/></a:lvl{n}pPr>'
    return result


def title_level(size, align="l", extra=""):
    return f'<a:lvl1pPr algn="{align}"><a:defRPr sz="{size * 100}"{extra}/></a:lvl1pPr>'


CAPTION = levels([16, 14, 12, 10], plain=True)
LINE = "line"  # a short accent line, no placeholder
title, half = ph("title"), "half"


def text(index, place, vertical=False):
    return ph("body", index, place, half, vertical)


def content(kind, index, place):
    """A place for an object; "obj" takes everything."""
    return ph(kind, index, place, half if place in (LEFT, RIGHT) else "quarter")


# File, type in the file format, name for people, contents. The order is that of the layout types.
LAYOUTS = [
    ("TitleLayout", "title", "Title Slide", [
        ph("ctrTitle", None, (1524000, 1122363, 9144000, 2387600), text="title", body=' anchor="b"',
           styles=title_level(54, "ctr")),
        ph("subTitle", 1, (1524000, 3747038, 9144000, 1510762), text="subTitle",
           styles=levels([24, 20, 18, 16], plain=True).replace('indent="0"', 'indent="0" algn="ctr"')
           .replace('sz="2400"/>', f'sz="2400">{MUTED}</a:defRPr>')),
        (LINE, (5486400, 3602038, 1219200, 38100))]),
    ("TextLayout", "tx", "Title and Text", [title, ph("body", 1)]),
    ("TwoColumnTextLayout", "twoColTx", "Title and Two Columns of Text", [title, text(1, LEFT), text(2, RIGHT)]),
    ("TableLayout", "tbl", "Title and Table", [title, ph("tbl", 1, BODY)]),
    ("TextAndChartLayout", "txAndChart", "Title, Text and Chart", [title, text(1, LEFT), content("chart", 2, RIGHT)]),
    ("ChartAndTextLayout", "chartAndTx", "Title, Chart and Text", [title, content("chart", 1, LEFT), text(2, RIGHT)]),
    ("OrgchartLayout", "dgm", "Title and Diagram", [title, ph("dgm", 1, BODY)]),
    ("ChartLayout", "chart", "Title and Chart", [title, ph("chart", 1, BODY)]),
    ("TextAndClipartLayout", "txAndClipArt", "Title, Text and Picture",
     [title, text(1, LEFT), content("clipArt", 2, RIGHT)]),
    ("ClipartAndTextLayout", "clipArtAndTx", "Title, Picture and Text",
     [title, content("clipArt", 1, LEFT), text(2, RIGHT)]),
    ("TitleOnlyLayout", "titleOnly", "Title Only", [title]),
    ("BlankLayout", "blank", "Blank", []),
    ("TextAndObjectLayout", "txAndObj", "Title, Text and Content", [title, text(1, LEFT), content("obj", 2, RIGHT)]),
    ("ObjectAndTextLayout", "objAndTx", "Title, Content and Text", [title, content("obj", 1, LEFT), text(2, RIGHT)]),
    ("LargeObjectLayout", "objOnly", "Content", [ph("obj", 1, (838200, 365125, 10515600, 5811838))]),
    ("ObjectLayout", "obj", "Title and Content", [title, ph("obj", 1)]),
    ("TextAndMediaClipLayout", "txAndMedia", "Title, Text and Media",
     [title, text(1, LEFT), content("media", 2, RIGHT)]),
    ("MediaClipAndTextLayout", "mediaAndTx", "Title, Media and Text",
     [title, content("media", 1, LEFT), text(2, RIGHT)]),
    ("ObjectOverTextLayout", "objOverTx", "Title and Content over Text",
     [title, content("obj", 1, TOP), text(2, BOTTOM)]),
    ("TextOverObjectLayout", "txOverObj", "Title and Text over Content",
     [title, text(1, TOP), content("obj", 2, BOTTOM)]),
    ("TextAndTwoObjectsLayout", "txAndTwoObj", "Title, Text and Two Contents",
     [title, text(1, LEFT), content("obj", 2, corner(RIGHT, TOP)), content("obj", 3, corner(RIGHT, BOTTOM))]),
    ("TwoObjectsAndTextLayout", "twoObjAndTx", "Title, Two Contents and Text",
     [title, content("obj", 1, corner(LEFT, TOP)), content("obj", 2, corner(LEFT, BOTTOM)), text(3, RIGHT)]),
    ("TwoObjectsOverTextLayout", "twoObjOverTx", "Title and Two Contents over Text",
     [title, content("obj", 1, corner(LEFT, TOP)), content("obj", 2, corner(RIGHT, TOP)), text(3, BOTTOM)]),
    ("FourObjectsLayout", "fourObj", "Title and Four Contents",
     [title] + [content("obj", n + 1, corner((LEFT, RIGHT)[n % 2], (TOP, BOTTOM)[n // 2])) for n in range(4)]),
    ("VerticalTextLayout", "vertTx", "Title and Vertical Text", [title, ph("body", 1, vertical=True)]),
    ("ClipArtAndVerticalTextLayout", "clipArtAndVertTx", "Title, Picture and Vertical Text",
     [title, content("clipArt", 1, LEFT), text(2, RIGHT, vertical=True)]),
    ("VerticalTitleAndTextLayout", "vertTitleAndTx", "Vertical Title and Text",
     [ph("title", None, (8724900, 365125, 2628900, 5811838), vertical=True),
      ph("body", 1, (838200, 365125, 7734300, 5811838), vertical=True)]),
    ("VerticalTitleAndTextOverChart", "vertTitleAndTxOverChart", "Vertical Title and Text over Chart",
     [ph("title", None, (8724900, 365125, 2628900, 5811838), vertical=True),
      ph("body", 1, (838200, 365125, 7734300, 2829719), half, True),
      ph("chart", 2, (838200, 3347244, 7734300, 2829719), half)]),
    ("TwoObjectsLayout", "twoObj", "Two Content", [title, content("obj", 1, LEFT), content("obj", 2, RIGHT)]),
    ("ObjectAndTwoObjectsLayout", "objAndTwoObj", "Title, Content and Two Contents",
     [title, content("obj", 1, LEFT), content("obj", 2, corner(RIGHT, TOP)), content("obj", 3, corner(RIGHT, BOTTOM))]),
    ("TwoObjectsAndObjectLayout", "twoObjAndObj", "Title, Two Contents and Content",
     [title, content("obj", 1, corner(LEFT, TOP)), content("obj", 2, corner(LEFT, BOTTOM)), content("obj", 3, RIGHT)]),
    ("CustomLayout", "cust", "Custom Layout", [title]),
    ("SectionHeaderLayout", "secHead", "Section Header", [
        ph("title", None, (1219200, 1709738, 9753600, 1938338), body=' anchor="b"', styles=title_level(44)),
        ph("body", 1, (1219200, 3886200, 9753600, 1412875), text="caption",
           styles=levels([22, 20, 18, 16], plain=True).replace('sz="2200"/>', f'sz="2200">{MUTED}</a:defRPr>')),
        (LINE, (1310640, 3749040, 1219200, 38100))]),
    ("ComparisonLayout", "twoTxTwoObj", "Comparison", [
        title] + [part for n, (x, width) in enumerate([(838200, 5181600), (6172200, 5181600)]) for part in (
            ph("body", 2 * n + 1, (x, 1690688, width, 640080), "quarter" if n else None, text="caption",
               body=' anchor="b"', styles=levels([22, 20, 18, 16], plain=True, extra=' b="1"')),
            ph("obj", 2 * n + 2, (x, 2421128, width, 3755835), "quarter" if n else half))]),
    ("ContentWithCaptionLayout", "objTx", "Content with Caption", [
        ph("title", None, (838200, 457200, 3932237, 1600200), body=' anchor="b"', styles=title_level(30)),
        ph("obj", 1, (5183188, 457200, 6170612, 5719763), styles=levels([28, 24, 20, 18])),
        ph("body", 2, (838200, 2148840, 3932237, 4028123), half, text="caption", styles=CAPTION)]),
    ("PictureWithCaptionLayout", "picTx", "Picture with Caption", [
        ph("title", None, (838200, 457200, 3932237, 1600200), body=' anchor="b"', styles=title_level(30)),
        ph("pic", 1, (5183188, 457200, 6170612, 5719763), styles=levels([28, 24, 20, 18], plain=True)),
        ph("body", 2, (838200, 2148840, 3932237, 4028123), half, text="caption", styles=CAPTION)]),
]
# Those that a new presentation offers, in this order; the first slide follows the first.
BLANK_SET = ["title", "obj", "secHead", "twoObj", "twoTxTwoObj", "titleOnly", "blank", "objTx", "picTx", "vertTx",
             "vertTitleAndTx"]

NAMES = {"title": "Title", "ctrTitle": "Title", "subTitle": "Subtitle", "body": "Text Placeholder",
         "obj": "Content Placeholder", "tbl": "Table Placeholder", "chart": "Chart Placeholder",
         "dgm": "Diagram Placeholder", "clipArt": "Picture Placeholder", "media": "Media Placeholder",
         "pic": "Picture Placeholder", "dt": "Date Placeholder", "ftr": "Footer Placeholder",
         "sldNum": "Slide Number Placeholder", "hdr": "Header Placeholder", "sldImg": "Slide Image Placeholder"}


def rectangle(place):
    x, y, width, height = place
    return f'<a:xfrm><a:off x="{x}" y="{y}"/><a:ext cx="{width}" cy="{height}"/></a:xfrm>'


def paragraphs(kind, prompts):
    if kind == "sldNum":
        return '<a:p><a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:rPr lang="en-US"/>' \
               "<a:t>‹#›</a:t></a:fld></a:p>"
    if not prompts:
        return '<a:p><a:endParaRPr lang="en-US"/></a:p>'
    return "".join(f'<a:p><a:pPr lvl="{n}"/><a:r><a:rPr lang="en-US"/><a:t>{t}</a:t></a:r></a:p>'
                   for n, t in enumerate(prompts))


def placeholder(number, part, geometry=False):
    """A shape; `geometry` for masters, whose placeholders nobody completes."""
    kind = part["kind"]
    attributes = "" if kind == "obj" else f' type="{kind}"'
    if part["vertical"]:
        attributes += ' orient="vert"'
    if part["size"]:
        attributes += f' sz="{part["size"]}"'
    if part["index"] is not None:
        attributes += f' idx="{part["index"]}"'
    properties = (rectangle(part["place"]) if part["place"] else "") + \
        ('<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>' if geometry else "")
    if kind == "sldImg":
        properties += '<a:noFill/><a:ln w="12700"><a:solidFill><a:prstClr val="black"/></a:solidFill></a:ln>'
        body = ""
    else:
        default = {"title": "title", "ctrTitle": "title", "body": "body", "obj": "body"}.get(kind)
        frame = part["body"] + (' vert="eaVert"' if part["vertical"] else "")
        # Layouts leave it to their master, so that a change there reaches all slides.
        fit = "<a:normAutofit/>" if geometry and kind in ("title", "body") else ""
        body = (f'<p:txBody><a:bodyPr{frame}>{fit}</a:bodyPr><a:lstStyle>{part["styles"]}</a:lstStyle>'
                f'{paragraphs(kind, PROMPTS.get(part["text"] or default))}</p:txBody>')
    locks = '<a:spLocks noGrp="1"' + (' noRot="1" noChangeAspect="1"' if kind == "sldImg" else "") + "/>"
    return (f'<p:sp><p:nvSpPr><p:cNvPr id="{number}" name="{NAMES[kind]} {number - 1}"/><p:cNvSpPr>{locks}</p:cNvSpPr>'
            f"<p:nvPr><p:ph{attributes}/></p:nvPr></p:nvSpPr><p:spPr>{properties}</p:spPr>{body}</p:sp>")


def line(number, place):
    return (f'<p:sp><p:nvSpPr><p:cNvPr id="{number}" name="Accent Line {number - 1}"/><p:cNvSpPr/>'
            f'<p:nvPr/></p:nvSpPr><p:spPr>{rectangle(place)}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'
            '<a:solidFill><a:schemeClr val="accent1"/></a:solidFill><a:ln><a:noFill/></a:ln></p:spPr>'
            '<p:txBody><a:bodyPr/><a:lstStyle/><a:p><a:endParaRPr lang="en-US"/></a:p></p:txBody></p:sp>')


def tree(parts, geometry=False):
    shapes = [placeholder(n, part, geometry) if isinstance(part, dict) else line(n, part[1])
              for n, part in enumerate(parts, 2)]
    return ('<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>'
            '<a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm>'
            f'</p:grpSpPr>{"".join(shapes)}</p:spTree>')


FOOTERS = [ph("dt", 10, size=half), ph("ftr", 11, size="quarter"), ph("sldNum", 12, size="quarter")]


def layout(kind, name, parts, footers=FOOTERS):
    kind_attribute = "" if kind == "cust" else f' type="{kind}"'
    return (f'{HEAD}<p:sldLayout {NAMESPACES}{kind_attribute} preserve="1"><p:cSld name="{name}">'
            f"{tree(parts + footers)}</p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sldLayout>")


COLOR_MAP = ('<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" '
             'accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" '
             'folHlink="folHlink"/>')
BACKGROUND = '<p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>'
FONTS_MINOR = '<a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/><a:cs typeface="+mn-cs"/>'


def text_color(name):
    return f'<a:solidFill><a:schemeClr val="{name}"/></a:solidFill>'


def footer(kind, index, place, align, size=None):
    style = f'<a:lvl1pPr algn="{align}"><a:defRPr sz="1200">{MUTED}</a:defRPr></a:lvl1pPr>'
    return ph(kind, index, place, size, body=' anchor="ctr"', styles=style)


COMMON = 'algn="l" defTabSz="914400" rtl="0" eaLnBrk="1" latinLnBrk="0" hangingPunct="1"'


def plain_text():
    """Levels of texts outside placeholders: they take part in the theme, too."""
    return '<a:defPPr><a:defRPr lang="en-US"/></a:defPPr>' + "".join(
        f'<a:lvl{n}pPr marL="{457200 * (n - 1)}" {COMMON}><a:defRPr sz="1800" kern="1200">'
        f'{text_color("tx1")}{FONTS_MINOR}</a:defRPr></a:lvl{n}pPr>' for n in range(1, 10))


def slide_master(layouts=""):
    parts = [ph("title", None, TITLE, body=' vert="horz" lIns="91440" tIns="45720" rIns="91440" bIns="45720" anchor="ctr"'),
             ph("body", 1, BODY, body=' vert="horz" lIns="91440" tIns="45720" rIns="91440" bIns="45720"'),
             footer("dt", 2, (838200, 6356350, 2743200, 365125), "l", half),
             footer("ftr", 3, (4038600, 6356350, 4114800, 365125), "ctr", "quarter"),
             footer("sldNum", 4, (8610600, 6356350, 2743200, 365125), "r", "quarter")]
    heading = ('<a:lvl1pPr algn="l" defTabSz="914400" rtl="0" eaLnBrk="1" latinLnBrk="0" hangingPunct="1"><a:lnSpc>'
               '<a:spcPct val="90000"/></a:lnSpc><a:spcBef><a:spcPct val="0"/></a:spcBef><a:buNone/>'
               f'<a:defRPr sz="4000" kern="1200">{text_color("tx2")}<a:latin typeface="+mj-lt"/><a:ea typeface="+mj-ea"/>'
               '<a:cs typeface="+mj-cs"/></a:defRPr></a:lvl1pPr>')
    body = ""
    for n in range(1, 10):
        size = (2400, 2000, 1800, 1600, 1600)[min(n, 5) - 1]
        space = 35000 if n == 1 else 20000  # of a line, so that it shrinks with letters that are made to fit
        body += (f'<a:lvl{n}pPr marL="{228600 + 457200 * (n - 1)}" indent="-228600" {COMMON}><a:lnSpc>'
                 f'<a:spcPct val="100000"/></a:lnSpc><a:spcBef><a:spcPct val="{space}"/></a:spcBef><a:buClr>'
                 '<a:schemeClr val="accent1"/></a:buClr><a:buFont typeface="Arial" panose="020B0604020202020204" '
                 f'pitchFamily="34" charset="0"/><a:buChar char="•"/><a:defRPr sz="{size}" kern="1200">'
                 f'{text_color("tx1")}{FONTS_MINOR}</a:defRPr></a:lvl{n}pPr>')
    styles = (f"<p:txStyles><p:titleStyle>{heading}</p:titleStyle><p:bodyStyle>{body}</p:bodyStyle><p:otherStyle>"
              f"{plain_text()}</p:otherStyle></p:txStyles>")
    return (f"{HEAD}<p:sldMaster {NAMESPACES}><p:cSld>{BACKGROUND}{tree(parts, True)}</p:cSld>{COLOR_MAP}"
            f"{layouts}{styles}</p:sldMaster>")


def notes_master():
    parts = [footer("hdr", None, (0, 0, 2971800, 458788), "l", "quarter"),
             footer("dt", 1, (3884613, 0, 2971800, 458788), "r"),
             ph("sldImg", 2, (685800, 1143000, 5486400, 3086100)),
             ph("body", 3, (685800, 4400550, 5486400, 3600450), "quarter"),
             footer("ftr", 4, (0, 8685213, 2971800, 458787), "l", "quarter"),
             footer("sldNum", 5, (3884613, 8685213, 2971800, 458787), "r", "quarter")]
    levels_ = "".join(
        f'<a:lvl{n}pPr marL="{457200 * (n - 1)}" algn="l" defTabSz="914400" rtl="0" eaLnBrk="1" latinLnBrk="0" '
        f'hangingPunct="1"><a:defRPr sz="1200" kern="1200">{text_color("tx1")}{FONTS_MINOR}</a:defRPr></a:lvl{n}pPr>'
        for n in range(1, 10))
    return (f"{HEAD}<p:notesMaster {NAMESPACES}><p:cSld>{BACKGROUND}{tree(parts, True)}</p:cSld>{COLOR_MAP}"
            f"<p:notesStyle>{levels_}</p:notesStyle></p:notesMaster>")


def handout_master():
    parts = [footer("hdr", None, (0, 0, 2971800, 458788), "l", "quarter"),
             footer("dt", 1, (3884613, 0, 2971800, 458788), "r", "quarter"),
             footer("ftr", 2, (0, 8685213, 2971800, 458787), "l", "quarter"),
             footer("sldNum", 3, (3884613, 8685213, 2971800, 458787), "r", "quarter")]
    return (f"{HEAD}<p:handoutMaster {NAMESPACES}><p:cSld>{BACKGROUND}{tree(parts, True)}</p:cSld>{COLOR_MAP}"
            "</p:handoutMaster>")


def theme():
    colors = "".join(f'<a:{name}><a:srgbClr val="{value}"/></a:{name}>' for name, value in COLORS)
    font = FONT + '<a:ea typeface=""/><a:cs typeface=""/>' + \
        "".join(f'<a:font script="{script}" typeface="{face}"/>' for script, face in SCRIPT_FONTS)
    place = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'

    def gradient(first, second):
        return ('<a:gradFill rotWithShape="1"><a:gsLst>' + "".join(
            f'<a:gs pos="{at}"><a:schemeClr val="phClr">{change}</a:schemeClr></a:gs>'
            for at, change in ((0, first), (100000, second))) + '</a:gsLst><a:lin ang="5400000" scaled="0"/></a:gradFill>')

    # The second is pale for dark words, as everywhere. The third only gets darker: white words must stay readable.
    pale = [f'<a:lumMod val="{part}000"/><a:lumOff val="{100 - part}000"/>' for part in (25, 40)]
    fills = place + gradient(*pale) + gradient('<a:shade val="97000"/>', '<a:shade val="75000"/>')
    lines = "".join(f'<a:ln w="{width}" cap="flat" cmpd="sng" algn="ctr">{place}<a:prstDash val="solid"/>'
                    '<a:miter lim="800000"/></a:ln>' for width in (9525, 12700, 19050))
    none = "<a:effectStyle><a:effectLst/></a:effectStyle>"
    shadow = ('<a:effectStyle><a:effectLst><a:outerShdw blurRad="76200" dist="25400" dir="5400000" algn="ctr" '
              'rotWithShape="0"><a:srgbClr val="000000"><a:alpha val="35000"/></a:srgbClr></a:outerShdw></a:effectLst>'
              "</a:effectStyle>")
    backgrounds = place + '<a:solidFill><a:schemeClr val="phClr"><a:tint val="95000"/></a:schemeClr></a:solidFill>' + \
        gradient('<a:tint val="95000"/>', '<a:shade val="95000"/>')
    return (f'{HEAD}<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="Vyn">'
            f'<a:themeElements><a:clrScheme name="Vyn">{colors}</a:clrScheme><a:fontScheme name="Vyn">'
            f"<a:majorFont>{font}</a:majorFont><a:minorFont>{font}</a:minorFont></a:fontScheme>"
            f'<a:fmtScheme name="Vyn"><a:fillStyleLst>{fills}</a:fillStyleLst><a:lnStyleLst>{lines}</a:lnStyleLst>'
            f"<a:effectStyleLst>{none}{none}{shadow}</a:effectStyleLst><a:bgFillStyleLst>{backgrounds}</a:bgFillStyleLst>"
            "</a:fmtScheme></a:themeElements><a:objectDefaults/><a:extraClrSchemeLst/></a:theme>")


def relations(rows):
    return (f'{HEAD}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">' + "".join(
        f'<Relationship Id="rId{n}" Type="{kind}" Target="{target}"/>' for n, (kind, target) in enumerate(rows, 1))
        + "</Relationships>")


def blank_document(has_lines=False):
    """The parts of the document that new presentations begin with: all usual layouts and no slide. Without the lines
    below titles: they would be all that a new slide shows in the list of slides."""
    chosen = [next(row for row in LAYOUTS if row[1] == kind) for kind in BLANK_SET]
    count = len(chosen)
    layout_list = "<p:sldLayoutIdLst>" + "".join(
        f'<p:sldLayoutId id="{2147483649 + n}" r:id="rId{n}"/>' for n in range(1, count + 1)) + "</p:sldLayoutIdLst>"
    parts = {
        "_rels/.rels": relations([(RELATION + "officeDocument", "ppt/presentation.xml")]),
        "ppt/presentation.xml":
            f'{HEAD}<p:presentation {NAMESPACES} saveSubsetFonts="1" autoCompressPictures="0"><p:sldMasterIdLst>'
            '<p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>'
            f'<p:sldSz cx="{SLIDE[0]}" cy="{SLIDE[1]}"/><p:notesSz cx="6858000" cy="9144000"/>'
            f"<p:defaultTextStyle>{plain_text()}</p:defaultTextStyle></p:presentation>",
        "ppt/_rels/presentation.xml.rels": relations([
            (RELATION + "slideMaster", "slideMasters/slideMaster1.xml"), (RELATION + "theme", "theme/theme1.xml")]),
        "ppt/slideMasters/slideMaster1.xml": slide_master(layout_list),
        "ppt/slideMasters/_rels/slideMaster1.xml.rels": relations(
            [(RELATION + "slideLayout", f"../slideLayouts/slideLayout{n}.xml") for n in range(1, count + 1)]
            + [(RELATION + "theme", "../theme/theme1.xml")]),
        "ppt/theme/theme1.xml": theme(),
    }
    for n, (_, kind, name, contents) in enumerate(chosen, 1):
        parts[f"ppt/slideLayouts/slideLayout{n}.xml"] = layout(
            kind, name, [part for part in contents if has_lines or isinstance(part, dict)])
        parts[f"ppt/slideLayouts/_rels/slideLayout{n}.xml.rels"] = relations(
            [(RELATION + "slideMaster", "../slideMasters/slideMaster1.xml")])
    kinds = {"ppt/presentation.xml": "presentationml.presentation.main", "ppt/slideMasters/": "presentationml.slideMaster",
             "ppt/slideLayouts/": "presentationml.slideLayout", "ppt/theme/": "theme"}
    overrides = "".join(
        f'<Override PartName="/{part}" ContentType="{CONTENT}{kind}+xml"/>'
        for part in parts for begin, kind in kinds.items() if part.startswith(begin) and not part.endswith(".rels"))
    types = (f'{HEAD}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" '
             'ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" '
             f'ContentType="application/xml"/>{overrides}</Types>')
    return {"[Content_Types].xml": types, **parts}


def clipped(points, inside, crossing):
    """The part of a polygon on one side of a line."""
    result = []
    for n, point in enumerate(points):
        last = points[n - 1]
        if inside(point) != inside(last):
            result.append(crossing(last, point))
        if inside(point):
            result.append(point)
    return result


def ellipse(x, y, width, height):
    return [(x + width / 2 * (1 + math.cos(step * math.pi / 90)), y + height / 2 * (1 + math.sin(step * math.pi / 90)))
            for step in range(180)]


def crescent(x, y, width, height):
    """One shape, not an ellipse that another one covers: in black and white, each has an outline."""
    shadow = (x + width * 4 / 17, y - height / 10)

    def holds(left, top, point):
        return math.hypot((point[0] - left) / width * 2 - 1, (point[1] - top) / height * 2 - 1) < 1
    outer = [point for point in ellipse(x, y, width, height) if not holds(*shadow, point)]
    inner = [point for point in ellipse(*shadow, width, height) if holds(x, y, point)]
    return outer + inner[::-1]


ROUND = {"ellipse": ellipse, "crescent": crescent}


def seen(points):
    """What the slide shows of them, as a path: whatever lies beside the slide would be seen while editing."""
    for axis in (0, 1):
        for border, side in ((0, 1), (SLIDE[axis], -1)):
            def crossing(a, b):
                part = (border - a[axis]) / (b[axis] - a[axis])
                return tuple(border if n == axis else a[n] + part * (b[n] - a[n]) for n in (0, 1))
            points = clipped(points, lambda point: (point[axis] - border) * side >= 0, crossing)
    left, top = (min(point[axis] for point in points) for axis in (0, 1))
    size = [round(max(point[axis] for point in points) - start) for axis, start in ((0, left), (1, top))]
    steps = [f'<a:pt x="{round(px - left)}" y="{round(py - top)}"/>' for px, py in points]
    path = f'<a:moveTo>{steps[0]}</a:moveTo>' + "".join(f"<a:lnTo>{step}</a:lnTo>" for step in steps[1:])
    return (round(left), round(top), *size), (
        '<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/><a:pathLst>'
        f'<a:path w="{size[0]}" h="{size[1]}">{path}<a:close/></a:path></a:pathLst></a:custGeom>')


def behind(number, form, x, y, width, height, color, opacity):
    """A shape of a design, from thousandths of the slide."""
    place = [round(part * SLIDE[n % 2] / 1000) for n, part in enumerate((x, y, width, height))]
    geometry = f'<a:prstGeom prst="{form}"><a:avLst/></a:prstGeom>'
    if form in ROUND:
        place, geometry = seen(ROUND[form](*place))
    return (f'<p:sp><p:nvSpPr><p:cNvPr id="{number}" name="Design {number - 100}"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>'
            f'<a:xfrm><a:off x="{place[0]}" y="{place[1]}"/><a:ext cx="{place[2]}" cy="{place[3]}"/></a:xfrm>{geometry}'
            f'<a:solidFill><a:schemeClr val="{color}"><a:alpha val="{opacity * 1000}"/></a:schemeClr></a:solidFill>'
            '<a:ln><a:noFill/></a:ln></p:spPr></p:sp>')


def drawing(shapes):
    """All of them. Circles that make a picture together are a group: on slides of other proportions they stay one, and round."""
    drawn = "".join(behind(101 + n, *shape) for n, shape in enumerate(shapes))
    if len(shapes) < 3 or any(shape[0] not in ROUND for shape in shapes):
        return drawn
    places = [seen(ROUND[shape[0]](*(round(part * SLIDE[n % 2] / 1000) for n, part in enumerate(shape[1:5]))))[0] for shape in shapes]
    left, top = (min(place[axis] for place in places) for axis in (0, 1))
    width, height = (max(place[axis] + place[axis + 2] for place in places) - start for axis, start in ((0, left), (1, top)))
    if width == SLIDE[0]:  # hills are as broad as the slide
        return drawn
    return (f'<p:grpSp><p:nvGrpSpPr><p:cNvPr id="{101 + len(shapes)}" name="Design"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>'
            f'<a:xfrm><a:off x="{left}" y="{top}"/><a:ext cx="{width}" cy="{height}"/><a:chOff x="{left}" y="{top}"/>'
            f'<a:chExt cx="{width}" cy="{height}"/></a:xfrm></p:grpSpPr>{drawn}</p:grpSp>')


def with_own_shapes(page, shapes):
    """A layout with these behind it in place of the master's."""
    return (page.replace(' preserve="1"', ' showMasterSp="0" preserve="1"', 1)
            .replace("</p:grpSpPr>", "</p:grpSpPr>" + drawing(shapes), 1))


def darkened(page):
    """Texts, charts and whatever else is put there take the light colours."""
    return page.replace('bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2"', 'bg1="dk1" tx1="lt1" bg2="dk2" tx2="lt2"')


def covers(shape, place):
    """Whether nothing of a place is seen beside a shape or through it."""
    form, left, top, width, height, _, opacity = shape
    x, y, wide, high = place
    return form == "rect" and opacity == 100 and left <= x and top <= y and left + width >= x + wide and top + height >= y + high


def title_slide(title_place, subtitle_place, align, is_dark, shapes, footer_ink=None):
    """The layout of a design's first slide."""
    def place(thousandths):
        return tuple(round(part * SLIDE[n % 2] / 1000) for n, part in enumerate(thousandths))

    # Words on accents stay light when people choose a light mode.
    on_accent = any(shape[5].startswith("accent") and covers(shape, title_place) for shape in shapes)
    ink = f'>{text_color("lt1")}</a:defRPr>' if on_accent else "/>"
    heading = ph("ctrTitle", None, place(title_place), text="title", body=' anchor="b"',
                 styles=f'<a:lvl1pPr algn="{align}"><a:defRPr sz="5400"{ink}</a:lvl1pPr>')
    below = ph("subTitle", 1, place(subtitle_place), text="subTitle",
               styles=levels([24, 20, 18, 16], plain=True).replace('indent="0"', f'indent="0" algn="{align}"')
               .replace('sz="2400"/>', f'sz="2400">{MUTED}</a:defRPr>'))
    footers = [dict(part, styles=f'<a:lvl1pPr><a:defRPr>{text_color(footer_ink)}</a:defRPr></a:lvl1pPr>' if footer_ink else "")
               for part in FOOTERS]
    page = layout("title", "Title Slide", [heading, below], footers)
    if is_dark:
        page = page.replace("<a:masterClrMapping/>", darkened(COLOR_MAP).replace("p:clrMap", "a:overrideClrMapping"))
    return with_own_shapes(page, shapes)


def is_line(shape):
    return shape[4] * SLIDE[1] / 1000 < 25400


def crosses(shape, part):
    """Whether a line runs through the words of a placeholder."""
    _, top, _, height = part["place"] or (TITLE if part["kind"] == "title" else BODY)
    return top + 91440 < shape[2] * SLIDE[1] / 1000 < top + height - 91440


def design(name, colors, heading, body, is_dark, shapes, title_look):
    """The blank document in other clothes."""
    parts = blank_document(has_lines=True)
    parts["ppt/slideLayouts/slideLayout1.xml"] = title_slide(*title_look)
    for n, kind in enumerate(BLANK_SET[1:], 2):
        contents = next(row[3] for row in LAYOUTS if row[1] == kind)
        places = [part for part in contents if isinstance(part, dict)]
        # Lines below titles stay away where there is none, or elsewhere.
        has_title = any(part["kind"] == "title" and not part["place"] for part in places)
        kept = [shape for shape in shapes if not is_line(shape) or (has_title and not any(crosses(shape, part) for part in places))]
        if kept != shapes:
            file = f"ppt/slideLayouts/slideLayout{n}.xml"
            parts[file] = with_own_shapes(parts[file], kept)
    look = parts["ppt/theme/theme1.xml"].replace('name="Vyn"', f'name="{name}"')
    for (role, usual), color in zip(COLORS, colors.split()):
        look = look.replace(f'<a:{role}><a:srgbClr val="{usual}"/>', f'<a:{role}><a:srgbClr val="{color}"/>')
    for font in (heading, body):
        look = look.replace(FONT, f'<a:latin typeface="{font}"/>', 1)
    parts["ppt/theme/theme1.xml"] = look
    master = parts["ppt/slideMasters/slideMaster1.xml"].replace(
        "</p:grpSpPr>", "</p:grpSpPr>" + "".join(behind(101 + n, *shape) for n, shape in enumerate(shapes)), 1)
    if is_dark:
        master = darkened(master)
    parts["ppt/slideMasters/slideMaster1.xml"] = master
    parts["[Content_Types].xml"] = parts["[Content_Types].xml"].replace("presentation.main", "template.main")
    return parts


def translated(parts, table):
    """The names of layouts and the prompts of placeholders in another language."""
    texts = dict(line.split("\t")[:2] for line in reversed(table.read_text(encoding="utf-8").splitlines()) if "\t" in line)

    def own(found):
        return found[1] + texts.get(found[2], found[2])

    return {name: re.sub(r'(<p:cSld name="|<a:t>)([^"<]+)', own, content_) if "/slide" in name and isinstance(content_, str) else content_
            for name, content_ in parts.items()}


def write_package(path, parts):
    with zipfile.ZipFile(path, "w", zipfile.ZIP_DEFLATED) as package:
        for name, content_ in parts.items():
            # A constant time, so that an unchanged document stays an unchanged file.
            package.writestr(zipfile.ZipInfo(name, (1980, 1, 1, 0, 0, 0)), content_, zipfile.ZIP_DEFLATED)


def main():
    (OBJECTS / "Slide Layout").mkdir(parents=True, exist_ok=True)
    objects = {"theme.xml": theme(), "slideMaster.xml": slide_master(),
               "notesMaster.xml": notes_master(), "handoutMaster.xml": handout_master()}
    for file, kind, name, parts in LAYOUTS:
        # Without lines: old files, too, take these layouts.
        objects[f"Slide Layout/{file}.xml"] = layout(kind, name, [part for part in parts if isinstance(part, dict)])
    for name, content_ in objects.items():
        (OBJECTS / name).write_text(content_, encoding="utf-8")
    first = blank_document()
    files = {"newfile.pptx": first, "vyn/Designs/Vyn.potx": dict(  # so that people find the way back
        first, **{"[Content_Types].xml": first["[Content_Types].xml"].replace("presentation.main", "template.main")})}
    files.update({f"vyn/Designs/{name}.potx": design(name, *look) for name, look in DESIGNS.items()})
    (TEMPLATES / "vyn" / "Designs").mkdir(parents=True, exist_ok=True)
    for file, parts in files.items():
        write_package(TEMPLATES / file, parts)
    for table in TEMPLATES.parent.glob("mui/*/texts.txt"):
        (table.parent / "templates" / "vyn" / "Designs").mkdir(parents=True, exist_ok=True)
        for file, parts in files.items():
            write_package(table.parent / "templates" / file, translated(parts, table))


if __name__ == "__main__":
    main()
