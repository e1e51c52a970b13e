#include "core/Settings.h"

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/Logger.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

DtmSettings ReadSettings(std::u16string_view moduleFolder) {
    DtmSettings settings;
    static_cast<void>(HoldErrors(u"ReadSettings", [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader()->LoadFromFile(
            CombinePath(moduleFolder, u".\\XML\\DTMSettings.xml"), false, GetNullNamespaceManager());

        if (const IXMLDOMNodePtr logger = document->selectSingleNode(u"//add[@key='Logger']")) {
            const auto read = [&](std::u16string_view name, std::u16string_view fallback) {
                return logger->selectSingleNode(u"@" + std::u16string(name))
                           ? CXMLUtilities::GetAttributeValue(logger, u"", name, false)
                           : std::u16string(fallback);
            };
            settings.logLevel = read(u"LogLevel", u"1");
            settings.logFilename = read(u"LogFilename", u"");
            settings.truncate = read(u"Truncate", u"1");
            settings.logFolder = read(u"AppBaseRelativePath", settings.logFolder);
            settings.maxLogFileSize = read(u"maxSizeInBytes", u"1048576");
            settings.maxLogFiles = read(u"numberOfMaxLogFiles", u"3");
        }
        if (const IXMLDOMNodePtr reading =
                document->selectSingleNode(u"//add[@key='CyclicParameterReading']"))
            settings.cyclicTimeInterval = CConversions::to_uint(
                CXMLUtilities::GetAttributeValue(reading, u"", u"TimeInterval", true), 10);
        if (const IXMLDOMNodePtr waiting =
                document->selectSingleNode(u"//add[@key='DispatchMessageOnWaitForResponse']"))
            settings.dispatchMessagesOnWait =
                CConversions::to_bool(CXMLUtilities::GetAttributeValue(waiting, u"", u"TurnedOn", true));
    }));
    return settings;
}

void ConfigureLogger(const DtmSettings& settings) {
    if (settings.logLevel == u"0" || settings.logFilename.empty()) return;
    static_cast<void>(HoldErrors(u"ConfigureLogger", [&] {
        const std::u16string file = settings.logFilename.substr(settings.logFilename.find(u'\\') + 1);
        const std::u16string folder = CombinePath(GetAppDataFolder(), settings.logFolder);
        CreateDirectoryPath(folder);
        GetLogger()->Configure(
            CXmlBuilder(u"<Configuration/>", {{u"outFile", CombinePath(folder, file)},
                                              {u"truncate", settings.truncate},
                                              {u"logLevel", settings.logLevel},
                                              {u"maxSizeInBytes", settings.maxLogFileSize},
                                              {u"numberOfMaxLogFiles", settings.maxLogFiles}})
                .GetXML());
    }));
}
