// Checks one source after the other, and writes their reports.
#include "soundsets/archives/SoundsetVerify.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_PersistentThread.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"

namespace AM_FileArchive {

namespace {

void checkSource(VerifyReport& report, VerifyThreadContext& context) {
    const std::unique_ptr<Reader> reader = createReader(report.source);
    if (!reader)
        return report.errors.push_back(
            AM_STD::formatLogText("'{}' has not archive format or doesn't exists.", report.source));
    if (!reader->open(report.source))
        return report.errors.push_back(
            AM_STD::formatLogText("'{}' failed to load.", report.source));

    context.progress->report("verifying config file");
    findConfigFile(*reader, report);
    SoundsetCheck check(*reader, context.modules, report);
    context.progress->report("verifying files");
    std::size_t done = 0;
    for (const Entry& entry : reader->getEntries()) {
        check.checkEntry(entry);
        context.showSteps(++done, reader->getEntries().size());
    }
    check.checkPairing();
}

// The file that an earlier folder was packed into would be given away for this one.
void removeOutdatedArchive(VerifyReport& report) {
    const path archive = AM_FilesystemSupport::withoutTrailingSeparator(report.source) +=
        ".tolvane-soundset";
    if (classify(report.source) == Kind::folder && AM_FilesystemSupport::isPresent(archive) &&
        AM_FilesystemSupport::moveToTrash(archive))
        report.warnings.push_back(
            AM_STD::formatLogText("The older '{}' was moved to the trash.", archive.filename()));
}

// With the line ends that every system's text viewer shows.
std::string formatReport(const VerifyReport& report) {
    const auto lines = [](const std::vector<std::string>& texts) {
        std::string joined;
        for (const std::string& text : texts)
            joined += text + "\r\n";
        return joined;
    };
    const std::string verdict = report.errors.empty()
                                    ? "passed."
                                    : fmt::format("reported {} problem(s):\r\n\r\n{}",
                                                  report.errors.size(), lines(report.errors));
    const std::string warnings =
        report.warnings.empty() ? "" : "warnings:\r\n\r\n" + lines(report.warnings) + "\r\n";
    return AM_STD::formatLogText("verify for path {} {}\r\n\r\n{}manifest:\r\n\r\n{}",
                                 report.source, verdict, warnings, lines(report.notes));
}

void writeVerifyReport(const VerifyReport& report, VerifyThreadContext& context) {
    const path file = AM_FilesystemSupport::withoutTrailingSeparator(report.source) +=
        ".tolvane-soundset-log.txt";
    const std::string text = formatReport(report);
    const bool isWritten = AM_Platform::writeFileSafely(file, text);
    if (!isWritten || !context.isQuiet)
        AM_STD::traceText(text);
    if (isWritten && (context.isVerifyOnly || !report.errors.empty() || !report.warnings.empty()))
        context.reportsToShow.push_back(file);
}

}  // namespace

void VerifyThreadContext::finish(AM_ViewMan&) {
    for (const path& file : reportsToShow)
        AM_Platform::openTextFile(file);
}

bool verifySoundArchive(const Paths& sources, VerifyThreadContext& context) {
    AM_STD::setThreadName("com.Tolvane.verify-soundarchive");
    std::size_t numProblems = 0;
    for (std::size_t i = 0; i < sources.size(); ++i) {
        context.beginItem(i, sources.size());
        context.progress->report(AM_STD::formatLogText("verifying '{}'", sources[i]));
        VerifyReport report{sources[i], {}, {}, {}};
        try {
            checkSource(report, context);
        } catch (const std::exception& error) {
            report.errors.push_back(
                fmt::format("INTERNAL ERROR: verify exception {}", error.what()));
        }
        if (!context.isVerifyOnly && !report.errors.empty())
            removeOutdatedArchive(report);
        writeVerifyReport(report, context);
        numProblems += report.errors.size();
    }
    if (numProblems > 0)
        context.progress->report(fmt::format("verify reported {} problem(s)", numProblems));
    return numProblems == 0;
}

}  // namespace AM_FileArchive
