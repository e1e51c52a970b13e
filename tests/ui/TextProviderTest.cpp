/*
 * Checks where a text comes from: the provider's own table, the base services of a running DTM or
 * the info services of another one. A key without a text comes back marked with ## from GetText,
 * and as itself from GetTextOrKey.
 */
#include "ui/TextProvider.h"

#include "core/Bench.h"

namespace {

TEST(TextProvider, KnowsItsOwnTextsWithoutADtm) {
    const CTextProvider texts;
    EXPECT_EQ(texts.GetUiText(UiTexts::Administrator), u"Administrator");
    EXPECT_EQ(texts.GetText(u"BUTTON_OPEN"), u"##BUTTON_OPEN");
    EXPECT_EQ(texts.GetTextOrKey(u"Pravant"), u"Pravant");
}

TEST(TextProvider, PrefersTheWordsOfTheDtm) {
    const Bench bench;
    const auto site = bench.MakeSite();
    // Without a running DTM there are no services to ask, so the test stops here on failure.
    ASSERT_TRUE(site->StartNew());
    CTextProvider texts;
    texts.SetBaseServices(site->GetDtm().As<IDTMBaseServices>());
    EXPECT_EQ(texts.GetUiText(UiTexts::DataSetDiffers), u"The data set may differ from the actuator");
    EXPECT_EQ(texts.GetUiText(UiTexts::Connected), u"Connected");
    EXPECT_EQ(texts.GetTextOrKey(u"ID_CATEGORY_OF_DEVICE"), u"Electric valve actuator");
    EXPECT_EQ(texts.GetTextOrKey(u"Pravant"), u"Pravant");
    // The provider lets go of the services before their DTM is released.
    texts.SetBaseServices(nullptr);
    EXPECT_TRUE(site->ReleaseDtm());
}

class InfoServices : public ComObject<IDTMInfoServices> {
  public:
    HRESULT GetText(BSTR key, BSTR* text) override {
        if (TextOf(key).empty()) return E_FAIL;
        *text = _bstr_t(u"##unknown").Detach();
        return S_OK;
    }
    HRESULT GetDTMInfo(BSTR*) override { return E_NOTIMPL; }
};

TEST(TextProvider, AsksTheInfoServicesOfAnotherDtm) {
    CTextProvider texts;
    texts.SetInfoServices(MakeObject<InfoServices>());
    EXPECT_EQ(texts.GetText(u"KEY"), u"##unknown");
    // The services did succeed, but the ## in front of their answer marks it as no text, so the
    // key is used.
    EXPECT_EQ(texts.GetTextOrKey(u"KEY"), u"KEY");
    EXPECT_EQ(texts.GetText(u""), u"##") << "they fail";
}

}  // namespace
