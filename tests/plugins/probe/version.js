// A second module, to check that an update reloads all modules and not only the main one.
module.exports = require('./manifest.json').version
