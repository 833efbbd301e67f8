// The probe as a spy: records the options of each job in the file "calls", with the content of all files that they name.
const { appendFileSync, existsSync, readFileSync, statSync } = require('node:fs')
const { isAbsolute, join } = require('node:path')
const { getInstance } = require('./index.js')

const JOBS = ['translate', 'convert', 'synthesize', 'transcript', 'chat', 'analyze', 'downloadVideo']
const isFile = (value) => isAbsolute(value) && existsSync(value) && statSync(value).isFile()
const note = (text) => appendFileSync(join(__dirname, 'calls'), text, 'latin1')

exports.getInstance = async (context) => {
  const probe = await getInstance(context)
  for (const job of JOBS) {
    const run = probe[job].bind(probe)
    probe[job] = (options) => {
      note(`\n${job} ${JSON.stringify(options)}`)
      JSON.stringify(options, (_field, value) => {
        if (typeof value === 'string' && isFile(value)) note(readFileSync(value, 'latin1'))
        return value
      })
      return run(options)
    }
  }
  return probe
}
