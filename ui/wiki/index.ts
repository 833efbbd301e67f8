// The public parts of the learning wiki. Its page is missing here, since the route table loads it on demand.
export { WikiStore } from './store'
