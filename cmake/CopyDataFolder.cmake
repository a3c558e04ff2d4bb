# Brings the data folder that ships up to date in the build's folder. What the plug-in or the user has
# put there stays.
file(COPY "${SOURCE}" DESTINATION "${DESTINATION}" PATTERN .gitkeep EXCLUDE)
