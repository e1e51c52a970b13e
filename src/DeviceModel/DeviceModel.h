// The device model as the rest of the DTM sees it. A service that doesn't exist (yet) is null; nothing is
// handed over.
#pragma once

class CParameters;
class IAuditTrailSink;
class ICommonServices;
class ICommunication;
class IDocumentationService;
class IDownloadService;
class IExportService;
class IIdentificationService;
class IObserveService;
class IOnlineConsistencyService;
class IOperations;
class IPersistenceService;
class IUIService;
class IUploadService;

class IDeviceModel {
  public:
    virtual ~IDeviceModel() = default;
    virtual CParameters* GetParameters() = 0;
    virtual ICommunication* GetCommunicationService() = 0;
    virtual IUIService* GetUIService() = 0;
    virtual IUploadService* GetUploadService() = 0;
    virtual IObserveService* GetObserveService() = 0;
    virtual IDownloadService* GetDownloadService() = 0;
    virtual IDocumentationService* GetDocumentationService() = 0;
    virtual IAuditTrailSink* GetAuditTrailSink() = 0;  // none is ever made here
    virtual IIdentificationService* GetIdentificationService() = 0;
    virtual IPersistenceService* GetPersistenceService() = 0;
    virtual IExportService* GetExportService() = 0;
    virtual IOperations* GetOperations() = 0;
    virtual IOnlineConsistencyService* GetOnlineConsistencyService() = 0;
    virtual ICommonServices* GetCommonServices() = 0;
};
