#pragma once

#include <string>
#include <vector>

// What is struck through in a PDF is text like any other, with a line drawn over it: "50125 mg" where
// somebody has corrected 50 into 125.
namespace vellamor::editorial
{

// A level line, measured as pdftohtml does.
struct PdfLine {
    double left = 0;
    double right = 0;
    double height = 0;
};

// For each page, from the drawing that pdftocairo makes of it as SVG. One that was cut off tells of its
// beginning.
std::vector<std::vector<PdfLine>> lines_in_drawing(const std::string& svg);

}
