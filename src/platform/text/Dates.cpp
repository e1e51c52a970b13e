/*
 * Turns a date of the exact shape 0000-00-00 into the short form of the user's locale. The shape
 * is checked first, then the calendar, and only then does strftime_l write the text, which goes
 * through FromUtf8.
 */
#include "platform/text/Dates.h"

#include <locale.h>
#include <time.h>

#include <chrono>

#include "platform/text/Text.h"

namespace text {

std::optional<std::u16string> ToUserDate(std::u16string_view date) {
    constexpr std::u16string_view kForm = u"0000-00-00";
    if (date.size() != kForm.size()) return std::nullopt;
    for (size_t i = 0; i < date.size(); ++i)
        if (kForm[i] == u'-' ? date[i] != u'-' : date[i] < u'0' || date[i] > u'9') return std::nullopt;
    const auto number = [&](size_t at, size_t count) {
        int value = 0;
        for (const char16_t digit : date.substr(at, count))
            value = value * 10 + (digit - u'0');
        return value;
    };
    // The shape check lets 2011-02-29 through; ok() refuses it, while 2012-02-29 passes.
    const std::chrono::year_month_day day(std::chrono::year(number(0, 4)),
                                          std::chrono::month(static_cast<unsigned>(number(5, 2))),
                                          std::chrono::day(static_cast<unsigned>(number(8, 2))));
    if (!day.ok()) return std::nullopt;

    tm parts{};
    // tm counts years from 1900 and months from 0, so 2011-03-15 becomes 111, 2 and 15.
    parts.tm_year = number(0, 4) - 1900;
    parts.tm_mon = number(5, 2) - 1;
    parts.tm_mday = number(8, 2);
    const locale_t users = newlocale(LC_ALL_MASK, "", nullptr);  // null: the system lacks it
    // strftime_l needs a real locale, hence the fallback to "C", which writes 03/15/11.
    const locale_t locale = users ? users : newlocale(LC_ALL_MASK, "C", nullptr);
    char written[255];
    const size_t length = strftime_l(written, sizeof written, "%x", &parts, locale);
    freelocale(locale);
    return FromUtf8({written, length});
}

}  // namespace text
