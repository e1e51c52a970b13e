// The frame application's window: one actuator at a time, with its user interfaces in tabs.
//
//     FrameWindow window({folder, u"FV-101"}, schemaFolder, actuator, channel);
//     window.Run();
//
// What the user chooses and what the DTM asks for is done one after the other by the window's own loop, never
// inside a call of the DTM or of a control.
#pragma once

#include <deque>
#include <map>
#include <optional>

#include "frame/DtmSite.h"
#include "frame/window/ActuatorPanel.h"
#include "frame/window/Project.h"
#include "frame/window/StatusArea.h"

class FrameWindow final : public CWindowImpl {
  public:
    FrameWindow(Project project, std::u16string_view schemaFolder,
                const std::shared_ptr<SimulatedActuator>& actuator, const com_ptr<SimulatedChannel>& channel);
    ~FrameWindow() override;

    void Run();   // until the user has closed it
    bool Work();  // does what has been asked for; false: it is closed. Only for other loops than Run

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    using Job = std::function<void()>;
    void Post(Job job) { jobs_.push_back(std::move(job)); }

    // ---- the window
    void CreateWindows();
    void PlaceWindows();
    void ShowState();
    void ShowDocuments();
    void HandleKey(MSG& message);
    void MoveFocus();
    void FocusDocument();
    void ShowNextDocument(bool backwards);
    void OpenMenu(HWND button, const std::vector<MenuItem>& items);
    std::vector<MenuItem> GetActuatorMenu();
    std::vector<MenuItem> GetAddressMenu();
    std::vector<MenuItem> GetDataSetMenu();
    void Choose(uint32_t id);

    // ---- the DTM
    void Start(const std::u16string& dataSetPath);  // empty: a new one
    bool StartDtm(const std::u16string& dataSetPath);
    // Closes the documents, and offers to save. False: one of them or the user is against it, and all are
    // open again.
    bool MayLeave();
    // The online settings first: a procedure may keep them open, and then nobody has been asked about the
    // others. False: the one in front refuses.
    bool CloseDocuments();
    bool MayDropDataSet();  // offers to save it
    void Release();
    void LetGo();
    void Hear(const DtmEvent& event);
    void OpenFunction(int32_t id);
    int32_t FindFunction(std::u16string_view purpose);
    int32_t FindDocument(int32_t functionId) const;  // its tab; -1: it isn't open
    void Connect();
    void Disconnect();
    void ChooseAddress(uint8_t address);
    enum class Direction { Upload, Download };
    bool IsTransferring();
    bool MayReplaceDataSet();
    bool MayReplaceActuatorSettings();
    bool MayReplace(std::u16string_view title, const std::u16string& text);
    void Transfer(Direction direction);
    void Cancel();
    void EndTransfer(std::u16string_view how);
    void FailTransfer(std::u16string_view how);
    void Print(int32_t functionId);
    bool Save();
    bool HasNothingToSave();
    bool IsSaved() const { return site_->GetDataSet().empty() || site_->GetDataSet() == savedDataSet_; }
    std::u16string GetLabel(const DtmFunction& function) const;

    const Project project_;
    const std::u16string schemaFolder_;
    std::shared_ptr<SimulatedActuator> newActuator_;  // null: it has its place on the line
    const com_ptr<SimulatedChannel> channel_;
    com_ptr<DtmSite> site_;
    std::deque<Job> jobs_;

    std::map<int32_t, std::u16string> labels_;  // of the functions
    std::string savedDataSet_;
    std::u16string savedPath_;
    std::vector<Project::StoredDataSet> storedDataSets_;  // in the menu
    bool hasLine_ = false;
    bool isOnline_ = false;
    struct RunningTransfer {
        std::u16string invokeId;
        Direction direction;
        bool hasBegun = false;      // it may have to wait
        std::u16string error = {};  // that the DTM has told last, and not in a box
        std::u16string GetName() const { return direction == Direction::Upload ? u"Upload" : u"Download"; }
    };
    std::optional<RunningTransfer> transfer_;
    int32_t lastTransfer_ = 0;

    HWND actuatorMenu_ = HWND::None;
    HWND dataSetMenu_ = HWND::None;
    HWND tabs_ = HWND::None;
    HWND documents_ = HWND::None;
    HWND hint_ = HWND::None;
    HWND lastInDocument_ = HWND::None;  // that had the focus
    HWND panelLine_ = HWND::None;
    StatusArea status_;
    ActuatorPanel panel_;
    std::unique_ptr<MessageHook> keys_;
};
