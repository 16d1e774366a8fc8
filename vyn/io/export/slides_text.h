#pragma once

class QString;
struct IPresentation;

/// What the slides say, each under its number: texts and tables in their order, without dates, numbers and pictures.
QString slidesAsText(IPresentation *presentation);
