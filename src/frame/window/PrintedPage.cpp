/*
 * Turns a DTM's documentation, an XML document, into a page of HTML that a browser can show and
 * print. MakePage fills the fixed head with the title and a line of origin, then hands the
 * outermost list of variables to AddList. AddList calls itself for the lists inside a list and
 * appends to the same page string, so a list's heading and table come before its inner lists.
 */
#include "frame/window/PrintedPage.h"

#include "frame/Documents.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/threads/Clock.h"

namespace {

// This is a format string: a percent sign meant for the styles has to be doubled, or it would be
// taken for a placeholder. The three %s take the title, the title again and the origin, in that
// order.
constexpr char16_t kHead[] =
    u"<!DOCTYPE html>\n<html lang=\"en\">\n<meta charset=\"utf-8\">\n"
    u"<meta name=\"viewport\" content=\"width=device-width\">\n<title>%s</title>\n<style>\n"
    u"body { font: 11pt/1.4 sans-serif; max-width: 48em; margin: 2em auto; padding: 0 1em; color: #1e1e20 }\n"
    u"h1 { font-size: 1.6em; margin-bottom: 0 }\n"
    u"h2 { font-size: 1.3em; margin: 1.6em 0 0.4em }\n"
    u"h3, h4 { font-size: 1.05em; margin: 1.2em 0 0.3em }\n"
    u"table { width: 100%%; border-collapse: collapse; break-inside: avoid }\n"
    u"td { border-top: 1px solid #ccc; padding: 0.25em 0.5em 0.25em 0; width: 50%%; white-space: pre-wrap }\n"
    u"p { color: #666; margin-top: 0.2em }\n"
    u"</style>\n<h1>%s</h1>\n<p>%s</p>\n";

// Covers text between tags, where these two characters could begin an entity or a tag. Quotes stay
// as they are, so the result doesn't suit an attribute's value.
std::u16string Escape(std::u16string_view text) {
    std::u16string escaped;
    for (const char16_t unit : text) {
        if (unit == u'&')
            escaped += u"&amp;";
        else if (unit == u'<')
            escaped += u"&lt;";
        else
            escaped += unit;
    }
    return escaped;
}

void AddList(const IXMLDOMNodePtr& list, int32_t level, std::u16string& page) {
    if (const std::u16string name = GetAttribute(list, u"fdt:name"); !name.empty())
        page += text::Format(u"<h%d>%s</h%d>\n", level, Escape(name), level);
    // Collected first, so that a list that holds nothing but other lists leaves no empty table
    // behind.
    std::u16string rows;
    const IXMLDOMNodeListPtr values = list->selectNodes(u"./DocumentVariable");
    while (const IXMLDOMNodePtr value = values->nextNode()) {
        const std::u16string unit = FindText(value, u"./fdt:Unit//@name");
        rows +=
            text::Format(u"<tr><td>%s<td>%s\n", Escape(GetAttribute(value, u"fdt:name")),
                         Escape(GetAttribute(value, u"fdt:display") + (unit.empty() ? u"" : u" ") + unit));
    }
    if (!rows.empty()) page += u"<table>\n" + rows + u"</table>\n";
    const IXMLDOMNodeListPtr lists = list->selectNodes(u"./DocumentVariables");
    // Headings stop at h4: lists at the levels 1, 2, 3, 4 and 5 get h1, h2, h3, h4 and h4.
    while (const IXMLDOMNodePtr inner = lists->nextNode())
        AddList(inner, std::min(level + 1, 4), page);
}

}  // namespace

std::string MakePage(std::u16string_view title, std::u16string_view documentation) {
    const IXMLDOMDocument2Ptr document = LoadDocument(documentation);
    const SYSTEMTIME now = SystemClock().GetLocalTime();
    const std::u16string origin =
        text::Format(u"%s, %s. Printed %04d-%02d-%02d %02d:%02d", FindText(document, u"//@name"),
                     FindText(document, u"//@vendor"), int32_t{now.wYear}, int32_t{now.wMonth},
                     int32_t{now.wDay}, int32_t{now.wHour}, int32_t{now.wMinute});
    std::u16string page = text::Format(kHead, Escape(title), Escape(title), Escape(origin));
    // The first match in the document is an outermost list; without one, the page ends after its
    // head.
    if (const IXMLDOMNodePtr all = document->selectSingleNode(u"//DocumentVariables")) AddList(all, 1, page);
    return text::ToUtf8(page);
}
