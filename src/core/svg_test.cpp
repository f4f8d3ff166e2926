/*
 * Feeds judge_svg() small documents and checks which SvgContent comes back, or that it throws
 * AppError. Many cases are fragments put inside an svg root, so that each shows just what tips the
 * verdict; prologues and broken files are written out whole. Drawings that are too heavy are built
 * in loops.
 */
#include "core/svg.h"

#include "core/error.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace vellamor
{

TEST(Svg, WhatRunsOrAsksForMoreIsFound)
{
    const auto judge = [](std::string_view inside) {
        return judge_svg(fmt::format("<svg xmlns='http://www.w3.org/2000/svg'>{}</svg>", inside));
    };
    // Each has something that looks active at a glance: url() that stays in the file, a foreign
    // attribute, brackets in a label, an address that is mere text.
    for (const char* drawing : {
             "<linearGradient id='a'/><path fill='url(#a)' style='stroke: url( \"#a\" )'/>",
             "<g xmlns:k='http://example.org/k' k:export-filename='C:\\\\logo.png' k:one='1'/>",
             "<path id='Logo(2)' aria-label='Clínica(Madrid)' stroke='rgb(1, 2, 3)' transform='rotate(3)'/>",
             "<a href='#x'/><image href='data:image/png;base64,AAAA'/>",
             "<style>path { fill: url(#a) }</style><text>href='http://no'</text>",
         })
        EXPECT_EQ(judge(drawing), SvgContent::DRAWING) << drawing;
    // Prefixes, capitals, character references and CSS escapes hide the word here: CSS reads u\72l
    // as url. A plain search in the bytes would miss several of these.
    for (const char* active : {
             "<x:script xmlns:x='http://www.w3.org/2000/svg'>alert(1)</x:script>",
             "<SCRIPT/>",
             "<g><g onload = 'alert(1)'/></g>",
             "<a href='java&#x73;cript:alert(1)'/>",
             "<a href='java&#10;script:alert(1)'/>",
             "<animate attributeName='href' to='javascript:alert(1)'/>",
             "<image x:href=' https://ejemplo.org/a.png'/>",
             "<use href='data:image/svg+xml,x'/>",
             "<h:img xmlns:h='http://www.w3.org/1999/xhtml'/>",
             "<foreignObject/>",
             "<path style='fill:url(//ejemplo.org/a)'/>",
             "<path style='fill:image-set(\"http://ejemplo.org/a\" 1x)'/>",
             "<style>p { background: IMAGE-SET('//ejemplo.org/a' 1x) }</style>",
             "<style>@import 'a.css';</style>",
             "<style><![CDATA[p{fill:u\\72l(a)}]]></style>",
         })
        EXPECT_EQ(judge(active), SvgContent::ACTIVE) << active;

    const std::string svg = "<svg xmlns='http://www.w3.org/2000/svg'/>";
    // The root element counts even when it comes after more than 700 bytes of prologue.
    EXPECT_EQ(judge_svg("<?xml version='1.0'?><!DOCTYPE svg PUBLIC 'a' 'b'><!-- " + std::string(700, 'x') +
                        " -->" + svg),
              SvgContent::DRAWING);
    // A DOCTYPE that defines entities is active, unlike the one above that merely names
    // identifiers.
    EXPECT_EQ(judge_svg("<!DOCTYPE svg [<!ENTITY a 'b'>]>" + svg), SvgContent::ACTIVE);
    EXPECT_EQ(judge_svg("<?xml-stylesheet href='a.xsl'?>" + svg), SvgContent::ACTIVE);
    EXPECT_EQ(judge_svg("<svg><g></svg>"), SvgContent::NONE);
    EXPECT_EQ(judge_svg("<html/>"), SvgContent::NONE);
    // The length is given because a plain literal would end at the zero byte: 5 + 1 + 6 = 12.
    EXPECT_EQ(judge_svg(std::string_view("<svg>\0</svg>", 12)), SvgContent::NONE);
}

TEST(Svg, DrawingsThatWouldFreezeTheWindowAreRefused)
{
    std::string deep;
    for (int level = 0; level < 100'000; ++level)
        deep += "<g>";
    for (int level = 0; level < 100'000; ++level)
        deep += "</g>";
    // Each level draws the one below twice, so a20 alone draws a0 2^20 = 1,048,576 times.
    std::string reused = "<path id='a0'/>";
    for (int level = 1; level <= 20; ++level)
        reused += fmt::format("<g id='a{0}'><use href='#a{1}'/><use href='#a{1}'/></g>", level, level - 1);
    std::string strokes;
    // Ends are spread differently from starts so that lines cross: stroke 1 runs from 1 to 7.5,
    // stroke 143 from 143 back to 1.5.
    for (int stroke = 0; stroke < 200'000; ++stroke)
        strokes += fmt::format("M{} 0L{}.5-900", stroke % 1000, stroke * 7 % 1000);
    const std::string crossing = fmt::format("<path d='{}'/>", strokes);
    const std::string letters = fmt::format("<text font-size='1e7'>{}</text>", std::string(150'000, 'a'));
    for (const std::string& inside : {deep, reused, crossing, letters})
        EXPECT_THROW(judge_svg("<svg xmlns='http://www.w3.org/2000/svg'>" + inside + "</svg>"), AppError);
    // A finely drawn coat of arms.
    const std::string fine = fmt::format("<path d='{}'/><text>Hospital</text>", strokes.substr(0, 300'000));
    // 300,000 bytes hold about 19,000 of the 200,000 strokes, so a limit has to lie between the
    // two.
    EXPECT_EQ(judge_svg("<svg xmlns='http://www.w3.org/2000/svg'>" + fine + "</svg>"), SvgContent::DRAWING);
}

}
